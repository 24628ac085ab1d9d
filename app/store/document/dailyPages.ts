import { computed, watch } from 'vue'
import type { AppServices } from '@/services'
import { EMPTY_CONTENT } from '@/shared/pageHtml/findInPage'
import { templateOfDay } from '@/shared/pageHtml/templateDates'
import type { Document } from '@/shared/records'
import { useKnownVaults } from '../vault/useKnownVaults'
import { FLUSH_EDITORS } from './editorEvents'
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
      content: firstContent(day),
      createdAt: now(),
      updatedAt: now(),
    })
  }

  /** The text of the template with which days begin; empty while none is in use. */
  const dayTemplate = computed(() => {
    const template = pages.get(useKnownVaults().preferences.myDayTemplateId ?? '')
    return (!template?.archived && template?.content) || ''
  })

  function firstContent(day: string): string {
    return dayTemplate.value ? templateOfDay(dayTemplate.value, day) : EMPTY_CONTENT
  }

  watch(dayTemplate, () => {
    for (const { id, dailyDoc: day } of byTrait.rows('daily').filter(isNew)) {
      // What was typed there a moment ago makes it a page of its own.
      services.events.emit(FLUSH_EDITORS, id)
      const page = pages.get(id)
      const content = firstContent(day!)
      if (page && isNew(page) && page.content !== content)
        pages.set({ ...page, content, updateId: crypto.randomUUID() })
    }
  })

  return { dailyDoc, dayTemplate }
}

const isNew = ({ status }: Document) => status === 'new'
