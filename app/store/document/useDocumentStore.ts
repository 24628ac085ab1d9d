import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { Document, PageCalendarItem, PostprocessingMap } from '@/shared/records'
import type { CalendarRange } from '@/shared/dates/ranges'
import type { Change } from '../records/changes'
import { lookup } from '../records/getters'

export type PageChange = Change<Document> & {
  /** With `omitUpdate` the page keeps its `updatedAt`. */
  meta?: { omitUpdate?: boolean }
}
export interface PageMapChange {
  pageId: string
  data: Partial<PostprocessingMap>
}
export interface PinnedPage {
  id: string
  name: string
  status: Document['status']
  pinOrder: number
  icon: string | null
}

/** The pages of the active vault. */
export const useDocumentStore = defineStore('document', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The pages are not there yet')
  }

  const byId = (id: string): Document | null => pending(id)
  const byDailyDoc = (day: string): Document | null => pending(day)
  const dailyDocsByTaskId = (taskId: string): Document[] => pending(taskId)
  const postprocessingMap = (pageId: string): Partial<PostprocessingMap> => pending(pageId)
  const byFolderId = (folderId: string | null): Document[] => pending(folderId)
  const byClip = (clip: string): Document | null => pending(clip)
  const backlinks = (pageId: string): Document[] => pending(pageId)
  const links = (pageId: string): Document[] => pending(pageId)
  const breadcrumbsById = (pageId: string): string | null => pending(pageId)
  const review = (day: Date | number): Document[] => pending(day)
  const agenda = (day: Date | number): Document[] => pending(day)
  const byRange = (range: CalendarRange): PageCalendarItem[] => pending(range)
  const getDocumentByEventId = (eventId: string): Document[] => pending(eventId)

  const addPage = (page: Document): Promise<void> => pending(page)
  const update = (change: PageChange): Promise<void> => pending(change)
  const load = (): Promise<void> => pending()
  const refresh = (): Promise<void> => pending()
  const clear = (): Promise<void> => pending()
  /** Stores what was typed and not saved yet: of one page, or of all. */
  const flush = (pageId?: string): Promise<void> => pending(pageId)
  const updatePostprocessingMap = (change: PageMapChange): void => pending(change)
  const updatePostprocessingMapBatch = (changes: PageMapChange[]): void => pending(changes)
  const indexedDBUpdate = (pages: unknown): Promise<void> => pending(pages)
  const indexedDBDelete = (ids: string | string[]): Promise<void> => pending(ids)
  const dailyDoc = (day: { dailyDoc: string; title: string }): Promise<void> => pending(day)
  const updateMyDayTemplates = (): void => pending()
  const addTaskToStart = (target: {
    id: string
    task: { id: string; completed: boolean; text: string }
  }): Promise<void> => pending(target)
  const removeTaskFromDocument = (target: { id: string; taskId: string }): Promise<void> => pending(target)
  const removeEventFromDocuments = (event: { id: string }): Promise<void> => pending(event)
  const duplicate = (pageId: string): Promise<Document | null> => pending(pageId)
  const deletePage = (pageId: string): Promise<void> => pending(pageId)
  const deleteWithoutRedirect = (pageId: string): Promise<void> => pending(pageId)
  const deleteLocal = (pageId: string): void => pending(pageId)
  const deleteArchived = (): Promise<void> => pending()
  const rewriteOnEntityUpdate = (entities: { kind: 'tasks'; ids: string[] }): Promise<void> => pending(entities)

  /** Changes of the window's copy alone: nothing is saved. */
  const mutations = {
    update: (change: Change<Document>): void => pending(change),
    updateBatch: (changes: Change<Document>[]): void => pending(changes),
    delete: (pageId: string): void => pending(pageId),
    batchDelete: (pageIds: string[]): void => pending(pageIds),
    addToTaskMap: (change: { tasks: string[]; doc: { id: string } }): void => pending(change),
    removeFromTaskMap: (change: { tasks: string[]; doc: { id: string } }): void => pending(change),
    addToEventMap: (change: { events: string[]; doc: { id: string } }): void => pending(change),
    removeFromEventMap: (change: { events: string[]; doc: { id: string } }): void => pending(change),
  }

  return {
    byId: lookup(byId),
    list: computed((): readonly Document[] => pending()),
    sortedDocuments: computed((): readonly Document[] => pending()),
    /** All pages of the vault have arrived. */
    isLoaded: computed((): boolean => pending()),
    byDailyDoc: lookup(byDailyDoc),
    /** By day key: the id of the day's page. */
    dailyDocs: computed((): ReadonlyMap<string, string> => pending()),
    dailyDocsWithContent: computed((): readonly string[] => pending()),
    dailyDocsByTaskId: lookup(dailyDocsByTaskId),
    /** By task id: the id of the page that holds it. */
    taskMap: computed((): ReadonlyMap<string, string> => pending()),
    postprocessingMap: lookup(postprocessingMap),
    byFolderId: lookup(byFolderId),
    byClip: lookup(byClip),
    pinned: computed((): readonly PinnedPage[] => pending()),
    templates: computed((): readonly Document[] => pending()),
    archivedDocuments: computed((): readonly Document[] => pending()),
    backlinks: lookup(backlinks),
    links: lookup(links),
    breadcrumbsById: lookup(breadcrumbsById),
    review: lookup(review),
    agenda: lookup(agenda),
    byRange: lookup(byRange),
    getDocumentByEventId: lookup(getDocumentByEventId),

    new: addPage,
    update,
    load,
    refresh,
    clear,
    flush,
    updatePostprocessingMap,
    updatePostprocessingMapBatch,
    indexedDBUpdate,
    indexedDBDelete,
    dailyDoc,
    updateMyDayTemplates,
    addTaskToStart,
    removeTaskFromDocument,
    removeEventFromDocuments,
    duplicate,
    delete: deletePage,
    deleteWithoutRedirect,
    deleteLocal,
    deleteArchived,
    rewriteOnEntityUpdate,
    mutations,
  }
})
