import { partition } from 'lodash-es'
import type { AppServices } from '@/services'
import { createId } from '@/shared/createId'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import { isPathAlone, type Document, type StoredDocument } from '@/shared/records'
import { asList } from '../records/changes'
import { useKnownVaults } from '../vault/useKnownVaults'
import type { PageDeletion } from './deletePages'
import { FLUSH_EDITORS } from './editorEvents'
import type { PageLoading } from './loadPages'
import type { PageTables } from './pageTables'
import type { PageSaving } from './savePages'
import { readStoredPage } from './storedPage'

/** What others changed in the pages of the open vault. */
export function createPageReceiving(
  services: AppServices,
  { pages, byDay }: PageTables,
  { listOfDay, deletedIds }: PageLoading,
  saving: PageSaving,
  deletion: PageDeletion,
) {
  function indexedDBUpdate(changed: StoredDocument | readonly StoredDocument[]): void {
    const vaultId = useKnownVaults().activeVaultId
    const received = latestOfEach(asList(changed)).filter(page => !page.vaultId || page.vaultId === vaultId)
    const [moved, given] = partition(received, isPathAlone)
    for (const { id, filepath } of moved) pages.mergeKnown({ id, filepath })
    const taken = given.map(page => take(readStoredPage(page)))
    services.entities.page.postprocessBatch(taken)
    for (const { dailyDoc } of taken) if (dailyDoc) forgetBlankPage(dailyDoc)
  }

  /** The page that the window began for a day gives way to a stored one, unless somebody writes in it. */
  function forgetBlankPage(day: string): void {
    for (const { id, status } of [...byDay.rows(day)]) {
      if (status !== 'new') continue
      services.events.emit(FLUSH_EDITORS, id)
      if (!saving.saver.has(id)) deletion.forget([id])
    }
  }

  /** What is unsaved stays. The content of a page that was edited here comes with the answer to its next save. */
  function take(received: Document): Document {
    services.events.emit(FLUSH_EDITORS, received.id)
    const known = pages.get(received.id)
    const isEdited = known?.content !== undefined && saving.bases.isEdited(known.id)
    const content = isEdited ? known.content : received.content
    const mayDiffer = content !== received.content || saving.saver.has(received.id)

    services.entities.page.forgetExceptions(known)
    const page = pages.merge({
      ...received,
      ...saving.saver.unstored(received.id),
      content,
      awaitsText: received.awaitsText,
      updateId: isEdited ? known.updateId : createId(),
    })
    if (isEdited && mayDiffer) saving.askForContent(page)
    return page
  }

  async function indexedDBDelete(ids: string | readonly string[]): Promise<void> {
    for (const id of asList(ids)) await handOverDay(id)
    const deleted = asList(ids).filter(id => !savesWhatIsTyped(id))
    if (deleted.length === 0) return
    for (const id of deleted) deletedIds.add(id)
    await deletion.leavePageScreen(deleted)
    for (const id of deleted) await services.tabs.closeTabsByEntityId(id)
    // All at once: with each change the lists are drawn anew.
    deletion.forget(deleted)
  }

  /** The page of a day that was merged into another device's: what is being typed follows it there. */
  async function handOverDay(id: string): Promise<void> {
    const { vaultId, dailyDoc } = pages.get(id) ?? {}
    if (!vaultId || !dailyDoc) return
    const [heir, other] = await listOfDay(vaultId, dailyDoc)
    if (!heir || heir.id === id || other || !pages.get(id)) return

    services.events.emit(FLUSH_EDITORS, id)
    const [base = '', typed] = [saving.bases.baseOf(id), saving.saver.unstored(id)?.content]
    deletion.forget([id])
    indexedDBUpdate(heir)
    if (typed === undefined) return
    await saving.update({ id: heir.id, content: mergeContent(base, typed, heir.content), updateId: createId() })
  }

  /** A page that is being typed in outlives its deletion elsewhere. */
  function savesWhatIsTyped(id: string): boolean {
    services.events.emit(FLUSH_EDITORS, id)
    if (!pages.get(id) || saving.saver.unstored(id)?.content === undefined) return false
    saving.saveWhole(id)
    return true
  }

  const wasDeleted = (id: string): boolean => deletedIds.has(id) && !pages.get(id)

  return { indexedDBUpdate, indexedDBDelete, wasDeleted }
}

/** Several states of one page come in the order in which they were stored. Their times say nothing: files bring any. */
function latestOfEach(batch: readonly StoredDocument[]): StoredDocument[] {
  const latest = new Map<string, StoredDocument>()
  for (const page of batch) latest.set(page.id, latest.has(page.id) ? { ...latest.get(page.id), ...page } : page)
  return [...latest.values()]
}
