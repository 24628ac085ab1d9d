import { startOfDay } from 'date-fns'
import { computed } from 'vue'
import type { AppServices } from '@/services'
import { PageStatus } from '@/shared/constants'
import { toDayKey } from '@/shared/dates/days'
import type { CalendarRange } from '@/shared/dates/ranges'
import { withoutPlace } from '@/shared/integrations'
import { compareTitles } from '@/shared/names/compareNames'
import type { Document, PageCalendarItem, PostprocessingMap } from '@/shared/records'
import { calendarItemTimes } from '../records/calendarItemTimes'
import { latestStartFirst } from '../records/datedRecords'
import { lookup } from '../records/getters'
import { createPageFiles } from './createPageFiles'
import type { PageTables } from './pageTables'

export interface PinnedPage {
  id: string
  name: string
  status: Document['status']
  pinOrder: number
  icon: string | null
}

const nothingFound: Partial<PostprocessingMap> = Object.freeze({})

/** What screens ask about pages. */
export function createPageGetters(services: AppServices, tables: PageTables) {
  const { pages, maps } = tables
  const files = createPageFiles(services, tables)

  function byId(id: string): Document | null {
    return pages.get(id)
  }
  function byDailyDoc(dayKey: string): Document | null {
    const id = tables.dailyPages.get(dayKey)
    return id ? pages.get(id) : null
  }
  function byFolderId(folderId: string | null): Document[] {
    return tables.byFolder.rows(folderId)
  }
  function byClip(clip: string): Document | null {
    return tables.byClip.first(withoutPlace(clip))
  }

  /** The tasks, labels and links that were read from the page's content. Empty until it has been read. */
  function postprocessingMap(pageId: string): Partial<PostprocessingMap> {
    return maps.get(pageId) ?? nothingFound
  }
  function links(pageId: string): Document[] {
    const linked = postprocessingMap(pageId).links ?? []
    return linked.map(byId).filter(page => page !== null)
  }
  function backlinks(pageId: string): Document[] {
    return pagesOf(new Set([...tables.linking.ids(pageId), ...files.linkingByFile(pageId)]))
  }
  function getDocumentByEventId(eventId: string): Document[] {
    return pagesOf(tables.mentioning.ids(withoutPlace(eventId)))
  }
  function dailyDocsByTaskId(taskId: string): Document[] {
    return pagesOf(services.entities.task.getPageMap().get(taskId) ?? []).filter(page => page.dailyDoc)
  }
  function pagesWithExceptionsOf(taskId: string): Document[] {
    return tables.byException.rows(taskId)
  }
  function pagesOf(ids: Iterable<string>): Document[] {
    return pages.inOrderOfArrival([...ids].map(byId).filter(page => page !== null))
  }

  /** The folders down to the page, or null for one in no folder. */
  function breadcrumbsById(pageId: string): string | null {
    const folders = services.entities.folder
    const folder = folders.byId(byId(pageId)?.projectId ?? '')
    if (!folder) return null
    const above = folders.getBreadcrumbs(folder.id)
    return `${above && `${above}/`}${folder.name || 'New Folder'}`
  }

  /** Dated pages whose last day is over and that are not done. */
  function review(day: Date | number): Document[] {
    const overdue = tables.due.before(toDayKey(startOfDay(day)))
    return overdue.filter(page => page.pageStatus !== PageStatus.DONE).sort(latestStartFirst)
  }
  function agenda(day: Date | number): Document[] {
    return tables.due.on(toDayKey(startOfDay(day))).sort(latestStartFirst)
  }
  function byRange(range: CalendarRange): PageCalendarItem[] {
    return tables.due
      .inRange(range)
      .map(page => ({ ...page, ...calendarItemTimes(page), type: 'page', name: page.title }))
  }

  return {
    byId: lookup(byId),
    list: computed((): readonly Document[] => pages.list),
    /** The pages that changed last come first. What is nearly in order, as the former list is, is quickly sorted. */
    sortedDocuments: computed((former: readonly Document[] = []): readonly Document[] => {
      const sorted = new Set(former.flatMap(({ id }) => pages.get(id) ?? []))
      for (const page of pages.list) sorted.add(page)
      return [...sorted].sort(latestUpdateFirst)
    }),
    byDailyDoc: lookup(byDailyDoc),
    /** By day key: the id of the day's page. */
    dailyDocs: computed((): ReadonlyMap<string, string> => tables.dailyPages),
    /** The days on whose pages something is written. */
    dailyDocsWithContent: computed((): readonly string[] =>
      tables.byTrait.rows('written day').map(page => page.dailyDoc!),
    ),
    dailyDocsByTaskId: lookup(dailyDocsByTaskId),
    /** The pages of the days on which a repeating task was completed or cancelled. */
    pagesWithExceptionsOf: lookup(pagesWithExceptionsOf),
    /** By task id: the id of the page that holds it. */
    taskMap: computed((): ReadonlyMap<string, string> => tables.tasks.pageOf),
    taskIdsByPage: lookup((pageId: string): string[] => tables.tasks.onPage(pageId)),
    postprocessingMap: lookup(postprocessingMap),
    byFolderId: lookup(byFolderId),
    /** The pages of a folder that the sidebar's tree shows: no templates, daily or archived pages. */
    treePagesByFolderId: lookup((folderId: string | null): Document[] => tables.inTree.rows(folderId)),
    byClip: lookup(byClip),
    byAddress: lookup(files.byAddress),
    byName: lookup(files.byName),
    /** Where the page's file lies, or lies on other devices, with "/" on every system. */
    filePath: lookup(files.filePath),
    pinned: computed((): readonly PinnedPage[] => tables.byTrait.rows('pinned').map(toPinned).sort(byPinOrder)),
    templates: computed((): readonly Document[] => tables.byTrait.rows('template')),
    archivedDocuments: computed((): readonly Document[] => tables.byTrait.rows('archived')),
    backlinks: lookup(backlinks),
    byGithubLink: lookup((itemId: string): Document[] => pagesOf(tables.linkingGithub.ids(itemId))),
    links: lookup(links),
    breadcrumbsById: lookup(breadcrumbsById),
    review: lookup(review),
    agenda: lookup(agenda),
    byRange: lookup(byRange),
    getDocumentByEventId: lookup(getDocumentByEventId),
  }
}

function latestUpdateFirst(a: Document, b: Document): number {
  return a.updatedAt < b.updatedAt ? 1 : a.updatedAt > b.updatedAt ? -1 : compareTitles(a, b)
}

function toPinned({ id, title, status, pinOrder, icon }: Document): PinnedPage {
  return { id, name: title, status, pinOrder: pinOrder ?? 0, icon: icon ?? null }
}

function byPinOrder(a: PinnedPage, b: PinnedPage): number {
  return a.pinOrder - b.pinOrder
}
