import { partition } from 'lodash-es'
import { watch } from 'vue'
import type { AppServices } from '@/services'
import { createId } from '@/shared/createId'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import { isPathAlone, type Document, type StoredDocument } from '@/shared/records'
import { asList } from '../records/changes'
import { FIRST_BATCH } from '../records/readInBatches'
import { useTabsStore } from '../tabs/useTabsStore'
import { useKnownVaults } from '../vault/useKnownVaults'
import type { PageDeletion } from './deletePages'
import { FLUSH_EDITORS } from './editorEvents'
import type { PageLoading } from './loadPages'
import type { PageTables } from './pageTables'
import type { PageSaving } from './savePages'
import { readStoredPage } from './storedPage'

/**
 * Takes in what others have changed in the pages of the open vault: other devices, files, imports.
 *
 * The database reports the pages that were changed or deleted. The window's copies follow, then what is read from them
 * (tasks, labels, links), and the editors. What was typed here and is not stored yet always stays.
 *
 * Example: while "Trip" is being typed in, another device gives the page an icon and adds a line. The icon is shown at
 * once. For the text the database is asked once more, after the save that is on its way, and the line is then joined
 * with what was typed.
 */
export function createPageReceiving(
  services: AppServices,
  { pages, byDay }: PageTables,
  { listOfDay, wantedIds, deletedIds, removedIds }: PageLoading,
  saving: PageSaving,
  deletion: PageDeletion,
) {
  const mergedInto = new Map<string, string>()

  watch(
    () => [...removedIds].filter(id => !isShown(id)),
    left => left.length > 0 && indexedDBDelete(left),
  )

  /** In the place of a day's page comes another page of that day, so those need not stay. */
  function staysShown(id: string): boolean {
    const page = pages.get(id)
    return page !== null && !page.dailyDoc && isShown(id)
  }

  function isShown(id: string): boolean {
    const tabs = useTabsStore()
    return tabs.sortedGroups.some(({ activeTab }) => activeTab && tabs.byId(activeTab)?.entityId === id)
  }

  function indexedDBUpdate(changed: StoredDocument | readonly StoredDocument[]): void {
    const vaultId = useKnownVaults().activeVaultId
    const received = latestOfEach(asList(changed)).filter(page => !page.vaultId || page.vaultId === vaultId)
    const [moved, given] = partition(received, isPathAlone)
    for (const { id, filepath } of moved) pages.mergeKnown({ id, filepath })
    const updated = given.map(page => receive(readStoredPage(page)))
    services.entities.page.postprocessBatch(updated)
    for (const { dailyDoc } of updated) if (dailyDoc) forgetBlankPage(dailyDoc)
  }

  /**
   * My Day shows an empty page for a day without one, which exists only in the window. It goes when a stored page of
   * that day arrives, unless somebody has written in it.
   */
  function forgetBlankPage(day: string): void {
    for (const { id, status } of [...byDay.rows(day)]) {
      if (status !== 'new') continue
      services.events.emit(FLUSH_EDITORS, id)
      if (!saving.saver.has(id)) deletion.forget([id])
    }
  }

  /**
   * Unsaved changes are laid over what was received. If the content was changed here, it is not taken from this report,
   * which may be older than our last save (see `PageBases.isEdited`).
   */
  function receive(received: Document): Document {
    services.events.emit(FLUSH_EDITORS, received.id)
    removedIds.delete(received.id)
    const known = pages.get(received.id)
    const isEdited = known?.content !== undefined && saving.bases.isEdited(known.id)
    const content = isEdited ? known.content : needsText(received) ? received.content : undefined
    const mayDiffer = content !== received.content || saving.saver.has(received.id)

    services.entities.page.forgetExceptions(known)
    const page = pages.merge({
      ...received,
      ...saving.saver.unstored(received.id),
      content,
      found: content === undefined ? received.found : undefined,
      awaitsText: received.awaitsText,
      updateId: isEdited ? known.updateId : createId(),
    })
    if (isEdited && mayDiffer) saving.askForContent(page)
    // By now it has what was typed meanwhile.
    return pages.get(page.id)!
  }

  /** In a large vault, what is found in the text is enough for a page that nobody has opened (see `loadPages.ts`). */
  function needsText({ id, found, template }: Document): boolean {
    const known = pages.get(id)
    const isOpened = known?.awaitsText ? isShown(id) : known?.content !== undefined || wantedIds.has(id)
    return !found || template || isOpened || pages.size <= FIRST_BATCH
  }

  /**
   * A page that somebody looks at stays until they leave it. Otherwise their next words would go into the page that is
   * shown in its place.
   */
  async function indexedDBDelete(ids: string | readonly string[]): Promise<void> {
    for (const id of asList(ids)) await handOver(id)
    const gone = asList(ids).filter(id => !savesWhatIsTyped(id))
    const [shown, deleted] = partition(gone, id => staysShown(id))
    for (const id of shown) removedIds.add(id)
    for (const id of deleted) removedIds.delete(id)
    if (deleted.length === 0) return
    for (const id of deleted) deletedIds.add(id)
    await deletion.leavePageScreen(deleted)
    for (const id of deleted) await services.tabs.closeTabsByEntityId(id)
    // All at once, since lists are drawn again after each change.
    deletion.forget(deleted)
  }

  /** These pages are about to be deleted, since each turned out to be the same as the one that is named with it. */
  function setMerged(merged: readonly (readonly [id: string, mergedIntoId: string])[]): void {
    for (const [id, mergedIntoId] of merged) mergedInto.set(id, mergedIntoId)
  }

  /**
   * A deleted page may have become one with another. Then its tabs show that one, and what somebody is typing moves there.
   */
  async function handOver(id: string): Promise<void> {
    const staying = await findStaying(id)
    if (!staying || !pages.get(id)) return

    services.events.emit(FLUSH_EDITORS, id)
    const [base = '', typed] = [saving.bases.baseOf(id), saving.saver.unstored(id)?.content]
    deletion.forget([id])
    indexedDBUpdate(staying)
    useTabsStore().replaceEntity(id, staying.id)
    if (typed === undefined) return
    const content = mergeContent(base, typed, staying.content, { haveSameLines: true })
    await saving.update({ id: staying.id, content, updateId: createId() })
  }

  /** Each device may have made a page for a day. Of others it matters only for those that are open. */
  async function findStaying(id: string): Promise<StoredDocument | null | undefined> {
    const { vaultId, dailyDoc } = pages.get(id) ?? {}
    if (!vaultId) return null
    if (dailyDoc) {
      const [staying, other] = await listOfDay(vaultId, dailyDoc)
      return staying?.id === id || other ? null : staying
    }
    const stayingId = mergedInto.get(id)
    const isOpen = useTabsStore().list.some(({ entityId }) => entityId === id)
    return stayingId && isOpen ? services.workers.database.Documents.retrieve(vaultId, stayingId) : null
  }

  /** A page that was deleted elsewhere while somebody types in it here is stored again. Answers whether it was. */
  function savesWhatIsTyped(id: string): boolean {
    services.events.emit(FLUSH_EDITORS, id)
    if (!pages.get(id) || saving.saver.unstored(id)?.content === undefined) return false
    saving.saveWhole(id)
    return true
  }

  const wasDeleted = (id: string): boolean => deletedIds.has(id) && !pages.get(id)

  /** Somebody else has deleted the page, and it is shown until its reader leaves it. */
  const isRemoved = (id: string): boolean => removedIds.has(id)

  return { indexedDBUpdate, indexedDBDelete, setMerged, wasDeleted, isRemoved }
}

/**
 * Joins several states of one page, which come in the order in which they were stored. `updatedAt` would not tell the
 * latest: a page that comes from a file has the time of the file, which can be any.
 */
function latestOfEach(batch: readonly StoredDocument[]): StoredDocument[] {
  const latest = new Map<string, StoredDocument>()
  for (const page of batch) latest.set(page.id, latest.has(page.id) ? { ...latest.get(page.id), ...page } : page)
  return [...latest.values()]
}
