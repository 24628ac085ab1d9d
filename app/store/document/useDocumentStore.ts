import { defineStore } from 'pinia'
import { computed, markRaw, ref, watch } from 'vue'
import { useServices } from '@/services'
import { toDailyDocTitle } from '@/shared/dates/days'
import type { Document, PostprocessingMap } from '@/shared/records'
import type { Change } from '../records/changes'
import { useLabelStore } from '../label/useLabelStore'
import { followTimeZone } from '../records/datedRecords'
import { lookup } from '../records/getters'
import { whenTrue } from '../records/whenTrue'
import { useKnownVaults } from '../vault/useKnownVaults'
import { createPageGetters } from './createPageGetters'
import { createDailyPages } from './dailyPages'
import { createPageDeletion } from './deletePages'
import { PageTables } from './pageTables'
import { createPageLoading } from './loadPages'
import { createPageReceiving } from './receivePages'
import { createPageRewriting } from './rewritePages'
import { createPageSaving, now } from './savePages'

export type { PinnedPage } from './createPageGetters'
export type { TaskForPage } from './rewritePages'
export type { PageChange } from './savePages'
export { FLUSH_EDITORS } from './editorEvents'

export interface PageMapChange {
  pageId: string
  data: Partial<PostprocessingMap>
}
/** One that comes without a text would be stored as an empty one. */
export type NewPage = Document & Required<Pick<Document, 'content'>>
export interface TasksOfPage {
  tasks: readonly string[]
  doc: { id: string }
}

/** The pages of the open vault. */
export const useDocumentStore = defineStore('document', () => {
  const services = useServices()
  const tables = new PageTables()
  const known = useKnownVaults()
  const isRead = ref(false)
  /** Whether the window has also what the last import has stored. */
  const isCaughtUp = ref(!known.isArriving)
  const isLoaded = computed((): boolean => isRead.value && isCaughtUp.value)
  const loading = createPageLoading(services, tables)
  const saving = createPageSaving(services, tables, loading)
  const rewriting = createPageRewriting(services, tables, loading, saving)
  const deletion = createPageDeletion(services, tables, saving)
  const receiving = createPageReceiving(services, tables, loading, saving, deletion)
  const dailyPages = createDailyPages(services, tables)

  function clear(): void {
    loading.cancelLoad()
    isRead.value = false
    // Some may have arrived already, with labels that they no longer have when they are read.
    useLabelStore().removeAllPages()
    tables.clear()
  }

  /**
   * Reads the pages again, after `showOpen` has fetched and shown those of the open tabs. Pages that are still being
   * saved may be missing in the database, so they are kept.
   */
  async function refresh(showOpen?: () => Promise<void>): Promise<void> {
    const vaultId = useKnownVaults().activeVaultId
    void saving.flush()
    const unstored = tables.pages.list.filter(page => page.vaultId === vaultId && saving.saver.has(page.id))
    clear()
    if (!vaultId) return
    await loading.load(vaultId, () => (isRead.value = true), unstored, showOpen)
  }

  watch(() => known.isArriving, catchUp, { flush: 'sync' })

  async function catchUp(isArriving: boolean): Promise<void> {
    isCaughtUp.value = false
    const vaultId = known.activeVaultId
    if (isArriving || !vaultId) return
    try {
      receiving.indexedDBUpdate(await loading.listMissed(vaultId))
    } catch (error) {
      console.error('The last pages of an import are not asked for. They arrive by themselves', error)
    }
    isCaughtUp.value = !known.isArriving
  }

  /**
   * Fetches these pages with their texts, also while a large vault is still arriving. If it answers true, a page that is
   * still missing does not exist.
   */
  async function fetchEarly(ids: readonly string[]): Promise<boolean> {
    const vaultId = useKnownVaults().activeVaultId
    return vaultId !== null && loading.receiveByIds(vaultId, ids)
  }

  /** Whether there is such a page. The search may have found one that is still on its way into the window. */
  async function isThere(id: string): Promise<boolean> {
    const isHere = computed(() => tables.pages.get(id) !== null)
    if (!isHere.value && !(await fetchEarly([id]))) await whenTrue(isRead)
    // The search knows the pages of an import before they are read.
    if (!isHere.value && known.isArriving) await whenTrue(computed(() => isHere.value || isCaughtUp.value))
    return isHere.value
  }

  /** The page of a day with its text; where there is none, a new one is made. */
  async function openDay(day: string): Promise<Document | null> {
    const vaultId = useKnownVaults().activeVaultId
    const page = tables.pages.get(tables.dailyPages.get(day) ?? '')
    const isKnown = page ? page.content !== undefined : isRead.value
    if (!vaultId || (!isKnown && !(await loading.receiveDay(vaultId, day)))) return null
    dailyPages.dailyDoc({ dailyDoc: day, title: toDailyDocTitle(day) })
    return tables.pages.get(tables.dailyPages.get(day) ?? '')
  }

  /** A page that is only in the window until its first `update`. */
  function addPage(page: NewPage): Promise<void> {
    tables.pages.set({ ...page, vaultId: page.vaultId ?? useKnownVaults().activeVaultId })
    return Promise.resolve()
  }

  async function duplicate(pageId: string): Promise<Document | null> {
    void saving.flush(pageId)
    const content = await loading.textOf(pageId)
    const page = tables.pages.get(pageId)
    if (!page || content === null) {
      console.warn('Document you are trying to duplicate does not exist in store.')
      return null
    }
    const copy: NewPage = {
      id: crypto.randomUUID(),
      vaultId: page.vaultId,
      title: `${page.title} (copy)`,
      // The copy's tasks are tasks of their own.
      content: services.entities.page.prepareTemplate(content),
      status: 'new',
      projectId: page.projectId,
      yamlHeader: page.yamlHeader,
      createdAt: now(),
      updatedAt: now(),
    }
    await addPage(copy)
    void saving.update(copy)
    return copy
  }

  function updatePostprocessingMapBatch(changes: readonly PageMapChange[]): void {
    for (const { pageId, data } of changes) tables.maps.merge({ ...data, id: pageId })
  }

  /** Changes of the window's copy alone: nothing is saved. */
  const mutations = markRaw({
    update: (change: Change<Document>) => void tables.pages.merge(change),
    delete: (pageId: string) => deletion.forget([pageId]),
    batchDelete: (pageIds: readonly string[]) => deletion.forget(pageIds),
    addToTaskMap: ({ tasks, doc }: TasksOfPage) => tables.tasks.add(tasks, doc.id),
    removeFromTaskMap: ({ tasks, doc }: TasksOfPage) => tables.tasks.remove(tasks, doc.id),
  })

  return {
    ...createPageGetters(services, tables),
    /**
     * Whether all pages of the vault are here. Whoever counts, changes or deletes pages by what they have in common needs
     * this: a folder that looks empty before may be full.
     */
    isLoaded,
    whenLoaded: (): Promise<void> => whenTrue(isLoaded),
    /**
     * Whether all pages are here that the database has. An import may still bring others, for minutes. This is enough for
     * whoever looks for one page, and makes a new one if there is none.
     */
    isRead: computed((): boolean => isRead.value),
    whenRead: (): Promise<void> => whenTrue(isRead),
    whenFindable: loading.whenFindable,
    fetchEarly,
    isThere,
    /** Gives the text of a page, also if it is still on its way. Null when there is no such page. */
    textOf: loading.textOf,

    new: addPage,
    update: saving.update,
    keepTitle: saving.keepTitle,
    flush: saving.flush,
    /** False while something typed is on its way to the database. */
    isSaved: lookup((): boolean => saving.saver.isDone),
    /** Whether the next start of the window would find everything that is typed, be it saved yet or not. */
    isKept: lookup((): boolean => saving.unsaved.areKept),
    keepAgain: (): Promise<void> => saving.unsaved.keepAgain(),
    /** How many pages of these vaults have changes that the database does not have. */
    countUnstored: (vaultIds: readonly string[]): Promise<number> => saving.unsaved.count(vaultIds),
    /** False while the last saves are on their way from the database to the files. */
    areFilesWritten: lookup((): boolean => saving.files.areWritten),
    recoverEdits: saving.recoverEdits,
    storeAgain: saving.storeAgain,
    refresh,
    followTimeZone: (former: string): void => followTimeZone(tables.pages, former),
    clear,
    duplicate,
    updatePostprocessingMap: (change: PageMapChange): void => updatePostprocessingMapBatch([change]),
    updatePostprocessingMapBatch,
    indexedDBUpdate: receiving.indexedDBUpdate,
    indexedDBDelete: receiving.indexedDBDelete,
    setMerged: receiving.setMerged,
    /** Since the vault was opened. */
    wasDeleted: receiving.wasDeleted,
    isRemoved: lookup(receiving.isRemoved),
    dailyDoc: dailyPages.dailyDoc,
    dayTemplate: dailyPages.dayTemplate,
    openDay,
    /** Changes the content of a page that no editor needs to show. */
    rewrite: rewriting.rewrite,
    addTaskToStart: rewriting.addTaskToStart,
    removeTaskFromDocument: rewriting.removeTaskFromDocument,
    removeEventFromDocuments: rewriting.removeEventFromDocuments,
    rewriteOnEntityUpdate: rewriting.rewriteOnEntityUpdate,
    delete: deletion.deletePage,
    deleteWithoutRedirect: deletion.deleteWithoutRedirect,
    deleteLocal: (pageId: string): void => deletion.forget([pageId]),
    deleteArchived: deletion.deleteArchived,
    /** For a vault that is being deleted: its unsaved pages go with it. */
    discardEdits: (vaultId: string): void => saving.saver.discard(edit => edit.vaultId === vaultId),
    mutations,
  }
})
