import { computed, type Ref } from 'vue'
import type { AppServices } from '@/services'
import { createId } from '@/shared/createId'
import { toDailyDocTitle } from '@/shared/dates/days'
import { EMPTY_CONTENT } from '@/shared/pageHtml/findInPage'
import type { Document } from '@/shared/records'
import { whenTrue } from '../records/whenTrue'
import { useKnownVaults } from '../vault/useKnownVaults'
import type { createDailyPages } from './dailyPages'
import type { PageTables } from './pageTables'
import type { createPageRewriting } from './rewritePages'
import type { PageSaving } from './savePages'
import { toMarkdownLines } from './toMarkdownLines'
import type { UnsavedLines } from './UnsavedEdits'

/**
 * Lines that were typed for a page before its text was there, and that no editor could take any more. They come to its
 * start, since nobody knows where the caret would have been.
 *
 * Example: while a large folder is imported, somebody types into today's page and closes the window. The words are kept
 * on this device, and the next start adds them when the import has brought the page.
 */
export function createLateLines(
  services: AppServices,
  { pages, dailyPages: idsByDay }: PageTables,
  { unsaved }: PageSaving,
  { rewrite }: ReturnType<typeof createPageRewriting>,
  { dailyDoc }: ReturnType<typeof createDailyPages>,
  isLoaded: Readonly<Ref<boolean>>,
) {
  /** The ids of those that wait for their page in this window. */
  const waiting = new Set<string>()

  /** Resolves when the lines are kept for this window or the next. */
  async function add(vaultId: string, page: UnsavedLines['page'], lines: string): Promise<void> {
    if (!lines.trim()) return
    const late = { id: createId(), vaultId, page, lines }
    const kept = unsaved.keep(late)
    void writeWhenThere(late)
    await kept
  }

  /** Those that an earlier window could not write any more. A page whose text is here need not wait for the others. */
  async function recover(vaultId: string): Promise<void> {
    for (const late of await unsaved.listLines(vaultId))
      void writeWhenThere(late, () => isLoaded.value || pageOf(late)?.content !== undefined)
  }

  async function writeWhenThere(late: UnsavedLines, isThere = () => isLoaded.value): Promise<void> {
    if (waiting.has(late.id)) return
    waiting.add(late.id)
    try {
      await whenTrue(computed(isThere))
      // Otherwise they wait until their vault is opened again.
      if (useKnownVaults().activeVaultId === late.vaultId) await write(late)
    } catch (error) {
      console.error('Lines that were typed early are not in their page yet', error)
    } finally {
      waiting.delete(late.id)
    }
  }

  async function write({ id, vaultId, page, lines }: UnsavedLines): Promise<void> {
    const entity = [{ vaultId, content: toMarkdownLines(lines) }]
    const converted = await services.serviceRegistry.invoke('utils', 'utils parse md to html', { vaultId, entity })
    if (!converted) throw new Error(`Lines ${id} could not be converted`)
    if ('day' in page) dailyDoc({ dailyDoc: page.day, title: toDailyDocTitle(page.day) })
    const pageId = pageOf({ page })?.id
    if (pageId) {
      await whenTrue(computed(() => !pages.get(pageId)?.awaitsText))
      await rewrite(pageId, content => converted.join('') + (content === EMPTY_CONTENT ? '' : content))
      // The database could not answer.
      if (pageOf({ page })?.content === undefined) throw new Error(`The text of page ${pageId} is not here`)
    }
    await unsaved.forget(id)
  }

  function pageOf({ page }: Pick<UnsavedLines, 'page'>): Document | null {
    return pages.get('day' in page ? (idsByDay.get(page.day) ?? '') : page.id)
  }

  return { add, recover }
}
