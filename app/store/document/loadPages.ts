import { chunk, orderBy } from 'lodash-es'
import { shallowReactive } from 'vue'
import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import { findInPage } from '@/shared/pageHtml/findInPage'
import type { Document, PageHtml, StoredDateObject, StoredDocument } from '@/shared/records'
import { atMost, giveWay } from '@/shared/timing'
import { FIRST_BATCH, readInBatches } from '../records/readInBatches'
import { useKnownVaults } from '../vault/useKnownVaults'
import type { PageTables } from './pageTables'
import { readStoredPage } from './storedPage'

const READ_AT_ONCE = 50
/** As many as the window can take in at once without a noticeable pause. */
const HEADS_AT_ONCE = 500
const PAUSE_AFTER_FAILURE = 3000
/** Milliseconds. After a failure no answer comes, and the names are told once more. */
const LONGEST_NAMING = 90_000
/** Milliseconds. Then a search goes on with the names that it knows. */
const LONGEST_WAIT = 10_000

/** With its text, or with what was found in that. */
type ListedPage = Document<StoredDateObject>

/**
 * Brings the pages of a vault into the window when it is opened.
 *
 * The first pages come whole, and a small vault is complete with them. Of a large one, all other pages are then listed
 * bare ("heads"), so that the sidebar is soon complete. What the database finds in their texts (`findInPage`), such as
 * tasks and links, follows in small batches. The texts themselves stay there, since they would fill the memory.
 *
 * Example: "Trip" stands in the sidebar, and its tasks in the calendar. Whoever opens it gets its text, through `textOf`
 * or `receiveByIds`.
 */
export function createPageLoading(services: AppServices, { pages, maps }: PageTables) {
  let latestLoad = 0
  /** Settles when the search knows the names of all pages that were stored when this was asked. */
  let naming: Promise<boolean> | null = null
  /** Pages that were deleted, and have not come back since. A batch that was read before that must not bring them. */
  const deletedIds = new Set<string>()
  /** Of these, the pages that are still shown, until their readers leave them. */
  const removedIds = shallowReactive(new Set<string>())
  /** Pages whose texts somebody has asked for. Where the database has none yet, it comes with the next news. */
  const wantedIds = new Set<string>()
  pages.listen({
    update: (previous, next) => (next ? deletedIds.delete(next.id) : deletedIds.add(previous!.id)),
    clear: () => {},
  })

  function cancelLoad(): void {
    latestLoad++
    naming = null
  }

  /**
   * Resolves when the first pages are there, so that they can be read while the others follow. `onLoaded` is called
   * when all are there. `unstored` are pages that are still being saved, and may be missing in the database. `showOpen`
   * fetches and shows the pages of the open tabs. None of the others is asked for before it is done.
   */
  async function load(
    vaultId: string,
    onLoaded: () => void,
    unstored: readonly Document[] = [],
    showOpen = () => Promise.resolve(),
  ): Promise<void> {
    const thisLoad = ++latestLoad
    const isOutdated = () => thisLoad !== latestLoad
    const { database } = services.workers
    const readAll = () =>
      readInBatches({
        list: (cursor, limit) =>
          cursor === null
            ? database.list<ListedPage>(vaultId, 'documents', undefined, { cursor, limit })
            : listRead(vaultId, cursor, limit),
        listIds: () => database.request(DatabaseOperation.LIST_IDS, 'documents', vaultId) as Promise<string[]>,
      })
    let batches = readAll()
    deletedIds.clear()
    removedIds.clear()
    wantedIds.clear()
    for (const page of unstored) pages.set(page)

    async function addNextBatch(): Promise<boolean> {
      const { value: batch } = await batches.next()
      // The vault was left, or is being read anew, while this batch was on its way.
      if (!batch || isOutdated()) return false
      const added = pages.inBulk(() => addToLists(batch))
      await readContents(added, isOutdated)
      return true
    }
    async function readOthers(): Promise<void> {
      await listHeads(vaultId, isOutdated)
      while (await addNextBatch());
      if (!isOutdated()) await forgetDeletedHeads(vaultId, isOutdated)
      if (isOutdated()) return
      pages.announceList()
      onLoaded()
      await fetchFirstTexts(vaultId, isOutdated)
    }

    /**
     * Repeats the reading until it succeeds, since others wait for all pages. It fails, for example, when the browser
     * throws the database away in the middle.
     */
    async function readOthersUntilDone(): Promise<void> {
      try {
        await readOthers()
      } catch (error) {
        console.error('Some pages of the vault could not be read', error)
        await new Promise(resolve => setTimeout(resolve, PAUSE_AFTER_FAILURE))
        batches = readAll()
        if (!isOutdated()) await readOthersUntilDone()
      }
    }

    const showing = showOpen()
    await Promise.allSettled([showing])
    const isFilled = await addNextBatch()
    await readContents(unstored, isOutdated)
    pages.announceList()
    if (isFilled) void readOthersUntilDone()
    else if (!isOutdated()) onLoaded()
    await showing
  }

  async function listRead(vaultId: string, cursor: string, limit: number): Promise<ListedPage[]> {
    const { database } = services.workers
    const found = await database.request(DatabaseOperation.LIST_READ, 'documents', vaultId, { cursor, limit })
    return Array.isArray(found) ? (found as ListedPage[]) : []
  }

  async function listHeads(vaultId: string, isOutdated: () => boolean): Promise<void> {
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

  /**
   * After this every page has been read. One that has not is asked for once more. If the database does not know it, it
   * was deleted while the vault was being read, and leaves the lists.
   */
  async function forgetDeletedHeads(vaultId: string, isOutdated: () => boolean): Promise<void> {
    const ids = pages.list.filter(isHead).map(({ id }) => id)
    if (ids.length === 0) return
    await receiveByIds(vaultId, ids)
    if (!isOutdated()) pages.delete(ids.filter(id => isHead(pages.get(id)!)))
  }

  /**
   * Fetches texts before anybody opens their pages. The next page that somebody opens is mostly one that changed lately.
   * What neither a folder nor the cloud has, a browser may throw away. Then the window puts it back (`storeAgain`).
   */
  async function fetchFirstTexts(vaultId: string, isOutdated: () => boolean): Promise<void> {
    const unsafe = await services.workers.database.request(DatabaseOperation.LIST_UNSAFE, 'documents', vaultId)
    const latest = orderBy(pages.list, 'updatedAt', 'desc').slice(0, FIRST_BATCH)
    const ids = [...latest.map(({ id }) => id), ...(Array.isArray(unsafe) ? (unsafe as string[]) : [])]
    for (const some of chunk(ids, READ_AT_ONCE)) if (!isOutdated()) await receiveByIds(vaultId, some)
  }

  /** Fetches pages before their turn. Answers false if the vault was left or read anew meanwhile. */
  async function receiveByIds(vaultId: string, wanted: readonly string[]): Promise<boolean> {
    const thisLoad = latestLoad
    const isOutdated = () => thisLoad !== latestLoad
    const ids = wanted.filter(id => pages.get(id)?.content === undefined)
    if (ids.length === 0) return true
    for (const id of ids) wantedIds.add(id)
    const found = await services.workers.database.request(DatabaseOperation.LIST_BY_IDS, 'documents', vaultId, { ids })
    if (!isOutdated())
      await readContents(addToLists(Array.isArray(found) ? (found as StoredDocument[]) : []), isOutdated)
    return !isOutdated()
  }

  /** What an import has stored and the window has not heard of yet. */
  async function listMissed(vaultId: string): Promise<StoredDocument[]> {
    const { database } = services.workers
    const stored = (await database.request(DatabaseOperation.LIST_IDS, 'documents', vaultId)) as string[] | null
    const isHere = (page: Document | null) => page !== null && !page.awaitsText
    const missed = (stored ?? []).filter(id => !deletedIds.has(id) && !isHere(pages.get(id)))
    const listed: StoredDocument[] = []
    for (const ids of chunk(missed, HEADS_AT_ONCE)) {
      const batch = await database.request(DatabaseOperation.LIST_BY_IDS, 'documents', vaultId, { ids })
      if (Array.isArray(batch)) listed.push(...(batch as StoredDocument[]))
    }
    return listed.map(page => ({ ...page, found: findInPage(page) }))
  }

  /** The text of a page, which the window may have to fetch. Null when there is no such page. */
  async function textOf(pageId: string): Promise<PageHtml | null> {
    const page = pages.get(pageId)
    if (page && page.content === undefined) await receiveByIds(page.vaultId, [pageId])
    return pages.get(pageId)?.content ?? null
  }

  /**
   * Resolves when the search finds every page by its name. Before that, one that it does not find would be made a second
   * time. Answers false when it may still not know some of them.
   */
  async function whenFindable(): Promise<boolean> {
    const vaultId = useKnownVaults().activeVaultId
    if (!vaultId) return false
    const { database } = services.workers
    const asked: Promise<boolean> = (naming ??= database
      .request(DatabaseOperation.TELL_NAMES, 'documents', vaultId, {}, LONGEST_NAMING)
      .catch((error: unknown) => console.error('The search may not know all pages', error))
      .then(isDone => {
        if (!isDone && naming === asked) naming = null
        return Boolean(isDone)
      }))
    // A slow machine goes on with the same names. Told anew each time, they would never all arrive.
    return (await atMost(LONGEST_WAIT, asked)) ?? false
  }

  /**
   * Fetches the page of a day before its turn, and the template from which a new one would be made. Answers false if
   * the vault was left or read anew meanwhile.
   */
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

  /** A page that is here already was changed while the batch was being read, and is newer. Only what it lacks is taken. */
  function addToLists(batch: readonly ListedPage[]): ListedPage[] {
    const added = batch.filter(({ id, found }) => {
      const known = pages.get(id)
      return !deletedIds.has(id) && (!known || isHead(known) || (!found && known.content === undefined))
    })
    for (const page of added) {
      const { found, content = '' } = page
      pages.set({ ...(pages.get(page.id) ?? readStoredPage(page)), found, content: found ? undefined : content })
    }
    return added
  }

  /** Reads tasks, labels and links from the pages, in pieces between which the screen can be drawn. */
  async function readContents(added: readonly { id: string }[], isOutdated: () => boolean): Promise<void> {
    for (let start = 0; start < added.length && !isOutdated(); start += READ_AT_ONCE) {
      const unread = added.slice(start, start + READ_AT_ONCE).filter(page => !maps.get(page.id))
      const asTheyAreNow = unread.map(page => pages.get(page.id)).filter(page => page !== null)
      services.entities.page.postprocessBatch(asTheyAreNow)
      await giveWay()
    }
  }

  return {
    load,
    listMissed,
    cancelLoad,
    receiveByIds,
    receiveDay,
    listOfDay,
    textOf,
    whenFindable,
    wantedIds,
    deletedIds,
    removedIds,
  }
}
export type PageLoading = ReturnType<typeof createPageLoading>

/** Whether nobody has told yet what stands in the page. */
function isHead({ content, found }: Document): boolean {
  return content === undefined && !found
}
