import { partition } from 'lodash-es'
import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import { createId } from '@/shared/createId'
import { mergeContent } from '@/shared/pageHtml/merge/mergeContent'
import { isPathAlone, type Document, type StoredDocument } from '@/shared/records'
import { giveWay } from '@/shared/timing'
import { asList } from '../records/changes'
import { readInBatches } from '../records/readInBatches'
import { useKnownVaults } from '../vault/useKnownVaults'
import type { PageDeletion } from './deletePages'
import { FLUSH_EDITORS } from './editorEvents'
import type { PageTables } from './pageTables'
import type { PageSaving } from './savePages'
import { readStoredPage } from './storedPage'

const READ_AT_ONCE = 50

/** How pages come from the database: all of them when a vault is opened, then what others changed. */
export function createPageReceiving(
  services: AppServices,
  { pages, maps }: PageTables,
  saving: PageSaving,
  deletion: PageDeletion,
) {
  let latestLoad = 0
  /** A batch that was read before their deletion must not bring them back. */
  const deletedIds = new Set<string>()
  pages.listen({ update: (previous, next) => !next && deletedIds.add(previous!.id), clear: () => {} })

  function cancelLoad(): void {
    latestLoad++
  }

  /** Resolves with the first pages, so that a large vault can be read early; `onLoaded` tells when all are there. */
  async function load(vaultId: string, onLoaded: () => void, unstored: readonly Document[] = []): Promise<void> {
    const thisLoad = ++latestLoad
    const isOutdated = () => thisLoad !== latestLoad
    const { database } = services.workers
    const batches = readInBatches({
      list: (cursor, limit) => database.list<StoredDocument>(vaultId, 'documents', undefined, { cursor, limit }),
      listIds: () => database.request(DatabaseOperation.LIST_IDS, 'documents', vaultId) as Promise<string[]>,
    })
    deletedIds.clear()
    for (const page of unstored) pages.set(page)

    async function takeNext(): Promise<boolean> {
      const { value: batch } = await batches.next()
      // A late batch belongs to a vault that is not open any more.
      if (!batch || isOutdated()) return false
      const added = pages.inBulk(() => addToLists(batch))
      await readContents(added, isOutdated)
      return true
    }
    async function takeRest(): Promise<void> {
      while (await takeNext());
      if (isOutdated()) return
      pages.announceList()
      onLoaded()
    }

    const isFilled = await takeNext()
    await readContents(unstored, isOutdated)
    pages.announceList()
    if (isFilled) takeRest().catch(reportFailedLoad)
    else if (!isOutdated()) onLoaded()
  }

  /** Pages that are wanted before their turn. False when another load overtook them. */
  async function receiveByIds(vaultId: string, wanted: readonly string[]): Promise<boolean> {
    const thisLoad = latestLoad
    const isOutdated = () => thisLoad !== latestLoad
    const ids = wanted.filter(id => !pages.get(id))
    if (ids.length === 0) return true
    const found = await services.workers.database.request(DatabaseOperation.LIST_BY_IDS, 'documents', vaultId, { ids })
    if (!isOutdated())
      await readContents(addToLists(Array.isArray(found) ? (found as StoredDocument[]) : []), isOutdated)
    return !isOutdated()
  }

  /** The page of one day before all others, and what a new one begins with. False when another load overtook it. */
  async function receiveDay(vaultId: string, day: string): Promise<boolean> {
    const thisLoad = latestLoad
    const isOutdated = () => thisLoad !== latestLoad
    const { database } = services.workers
    const { myDayTemplateId } = useKnownVaults().preferences
    const [stored, template] = await Promise.all([
      listOfDay(vaultId, day),
      myDayTemplateId ? database.Documents.retrieve(vaultId, myDayTemplateId) : null,
    ])
    if (isOutdated()) return false
    await readContents(addToLists(template ? [...stored, template] : stored), isOutdated)
    return !isOutdated()
  }

  async function listOfDay(vaultId: string, day: string): Promise<StoredDocument[]> {
    const query = { dailyDoc: { eq: day } }
    const found = await services.workers.database.request(DatabaseOperation.LIST_BY_QUERY, 'documents', vaultId, {
      query,
    })
    return Array.isArray(found) ? (found as StoredDocument[]) : []
  }

  function reportFailedLoad(error: unknown): void {
    console.error('Some pages of the vault could not be read', error)
  }

  /** A page that changed while the list was under way is here already, and newer. */
  function addToLists(batch: readonly StoredDocument[]): StoredDocument[] {
    const added = batch.filter(page => !pages.get(page.id) && !deletedIds.has(page.id))
    for (const page of added) pages.set(readStoredPage(page))
    return added
  }

  /** In pieces, between which the screen can be drawn. */
  async function readContents(added: readonly { id: string }[], isOutdated: () => boolean): Promise<void> {
    for (let start = 0; start < added.length && !isOutdated(); start += READ_AT_ONCE) {
      const unread = added.slice(start, start + READ_AT_ONCE).filter(page => !maps.get(page.id))
      const asTheyAreNow = unread.map(page => pages.get(page.id)).filter(page => page !== null)
      services.entities.page.postprocessBatch(asTheyAreNow)
      await giveWay()
    }
  }

  function indexedDBUpdate(changed: StoredDocument | readonly StoredDocument[]): void {
    const vaultId = useKnownVaults().activeVaultId
    const received = latestOfEach(asList(changed)).filter(page => !page.vaultId || page.vaultId === vaultId)
    const [moved, given] = partition(received, isPathAlone)
    for (const { id, filepath } of moved) pages.mergeKnown({ id, filepath })
    const taken = given.map(page => take(readStoredPage(page)))
    services.entities.page.postprocessBatch(taken)
  }

  /** What is unsaved stays. The content of a page that was edited here comes with the answer to its next save. */
  function take(received: Document): Document {
    services.events.emit(FLUSH_EDITORS, received.id)
    const known = pages.get(received.id)
    const isEdited = known !== null && saving.bases.isEdited(known.id)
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

  return { load, cancelLoad, receiveByIds, receiveDay, indexedDBUpdate, indexedDBDelete, wasDeleted }
}

/** Several states of one page come in the order in which they were stored. Their times say nothing: files bring any. */
function latestOfEach(batch: readonly StoredDocument[]): StoredDocument[] {
  const latest = new Map<string, StoredDocument>()
  for (const page of batch) latest.set(page.id, latest.has(page.id) ? { ...latest.get(page.id), ...page } : page)
  return [...latest.values()]
}
