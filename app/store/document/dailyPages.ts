import type { AppServices } from '@/services'
import { EMPTY_CONTENT } from '@/shared/pageHtml/findInPage'
import type { Document } from '@/shared/records'
import { useKnownVaults } from '../vault/useKnownVaults'
import type { PageTables } from './pageTables'
import { now } from './savePages'

/** The pages of days. One that nobody has written in yet exists only in the window. */
export function createDailyPages(services: AppServices, { pages, byDay, byTrait }: PageTables) {
  function dailyDoc({ dailyDoc: day, title }: { dailyDoc: string; title: string }): void {
    const vaults = useKnownVaults()
    if (byDay.first(day) || !vaults.activeVaultId) return
    pages.set({
      id: crypto.randomUUID(),
      vaultId: vaults.activeVaultId,
      projectId: null,
      dailyDoc: day,
      title,
      status: 'new',
      content: templateContent(),
      createdAt: now(),
      updatedAt: now(),
    })
  }

  function updateMyDayTemplates(): void {
    for (const page of byTrait.rows('daily')) {
      if (page.status === 'new') pages.set(withContent(page, templateContent()))
    }
  }

  /** Every day gets tasks of its own: ticking one must not tick it on all days. */
  function templateContent(): string {
    const { myDayTemplateId } = useKnownVaults().preferences
    const template = myDayTemplateId ? pages.get(myDayTemplateId) : null
    return template?.content ? services.entities.page.prepareTemplate(template.content) : EMPTY_CONTENT
  }

  return { dailyDoc, updateMyDayTemplates }
}

function withContent(page: Document, content: string): Document {
  return { ...page, content, updateId: crypto.randomUUID() }
}
