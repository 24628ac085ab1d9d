import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import type { Document, PageHtml, StoredDocument } from '@/shared/records'
import { giveWay } from '@/shared/timing'
import { readInBatches } from '../records/readInBatches'
import { useKnownVaults } from '../vault/useKnownVaults'
import type { PageTables } from './pageTables'
import { readStoredPage } from './storedPage'

const READ_AT_ONCE = 50
/** As many as the window can take in without a stall. */
const HEADS_AT_ONCE = 500
const PAUSE_AFTER_FAILURE = 3000

/** How pages come from the database when a vault is opened: a large one is listed first, and its texts follow. */
export function createPageLoading(services: AppServices, { pages, maps }: PageTables) {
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
    const readAll = () =>
      readInBatches({
        list: (cursor, limit) => database.list<StoredDocument>(vaultId, 'documents', undefined, { cursor, limit }),
        listIds: () => database.request(DatabaseOperation.LIST_IDS, 'documents', vaultId) as Promise<string[]>,
      })
    let batches = readAll()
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
      await takeHeads(vaultId, isOutdated)
      while (await takeNext());
      if (!isOutdated()) await forgetHeadsOfGone(vaultId, isOutdated)
      if (isOutdated()) return
      pages.announceList()
      onLoaded()
    }

    /** A browser can throw the database away in the middle. Others wait for all pages, so it begins anew. */
    async function takeRestInTheEnd(): Promise<void> {
      try {
        await takeRest()
      } catch (error) {
        console.error('Some pages of the vault could not be read', error)
        await new Promise(resolve => setTimeout(resolve, PAUSE_AFTER_FAILURE))
        batches = readAll()
        if (!isOutdated()) await takeRestInTheEnd()
      }
    }

    const isFilled = await takeNext()
    await readContents(unstored, isOutdated)
    pages.announceList()
    if (isFilled) void takeRestInTheEnd()
    else if (!isOutdated()) onLoaded()
  }

  async function takeHeads(vaultId: string, isOutdated: () => boolean): Promise<void> {
    let cursor: string | null = null
    do {
      const fields = { cursor, limit: HEADS_AT_ONCE }
      const found = await services.workers.database.request(DatabaseOperation.LIST_HEADS, 'documents', vaultId, fields)
      const heads = Array.isArray(found) ? (found as Omit<StoredDocument, 'content'>[]) : []
      if (isOutdated()) return
      pages.inBulk(() => {
        for (const head of heads) if (!pages.get(head.id) && !deletedIds.has(head.id)) pages.set(readStoredPage(head))
      })
      await giveWay()
      cursor = heads.at(-1)?.id ?? null
    } while (cursor)
    pages.announceList()
  }

  /** From here on every page has its text. One that was deleted while the vault arrived has none. */
  async function forgetHeadsOfGone(vaultId: string, isOutdated: () => boolean): Promise<void> {
    const ids = pages.list.filter(lacksText).map(({ id }) => id)
    if (ids.length === 0) return
    await receiveByIds(vaultId, ids)
    if (!isOutdated()) pages.delete(ids.filter(id => lacksText(pages.get(id))))
  }

  /** Pages that are wanted before their turn. False when another load overtook them. */
  async function receiveByIds(vaultId: string, wanted: readonly string[]): Promise<boolean> {
    const thisLoad = latestLoad
    const isOutdated = () => thisLoad !== latestLoad
    const ids = wanted.filter(id => !pages.get(id) || lacksText(pages.get(id)))
    if (ids.length === 0) return true
    const found = await services.workers.database.request(DatabaseOperation.LIST_BY_IDS, 'documents', vaultId, { ids })
    if (!isOutdated())
      await readContents(addToLists(Array.isArray(found) ? (found as StoredDocument[]) : []), isOutdated)
    return !isOutdated()
  }

  /** The text of a page, also while it is still on its way here. Null when there is no such page. */
  async function textOf(pageId: string): Promise<PageHtml | null> {
    const page = pages.get(pageId)
    if (page && lacksText(page)) await receiveByIds(page.vaultId, [pageId])
    return pages.get(pageId)?.content ?? null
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

  /** A page that changed while the list was under way is here already, and newer. Of one without its text that is missing. */
  function addToLists(batch: readonly StoredDocument[]): StoredDocument[] {
    const added = batch.filter(({ id }) => !deletedIds.has(id) && (!pages.get(id) || lacksText(pages.get(id))))
    for (const page of added) {
      const head = pages.get(page.id)
      const content = page.content ?? ''
      pages.set(head ? { ...head, content } : { ...readStoredPage(page), content })
    }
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

  return { load, cancelLoad, receiveByIds, receiveDay, listOfDay, textOf, deletedIds }
}
export type PageLoading = ReturnType<typeof createPageLoading>

/** Only its head has arrived. */
function lacksText(page: Document | null): boolean {
  return page !== null && page.content === undefined
}
