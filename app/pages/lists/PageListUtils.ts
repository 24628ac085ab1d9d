import { isEqual, partition } from 'lodash-es'
import { isGrouped } from '@/entities/view/viewSections'
import type { AppServices } from '@/services'
import { GroupingOptions, PageListType, SortingOptions, ViewType } from '@/shared/constants'
import type { Document, ViewOptions, ViewRule } from '@/shared/records'
import { pagesThatPass } from '@/shared/builtInViews'
import { useFolderStore } from '@/store'
import { placeDropped } from '@/entities/view/placeDropped'
import { sortPages } from '@/entities/view/sortPages'

declare module '@/utilities/Utils' {
  interface Utils {
    pageList: PageListUtils
  }
}

const displayProperties = [
  'status',
  'icon',
  'breadcrumbs',
  'project',
  'clip',
  'date',
  'links',
  'tasks',
  'updated',
  'created',
]

/** What the controls show where nothing was chosen yet. */
const unsetOptions: ViewOptions = { groupBy: GroupingOptions.NONE, sortBy: SortingOptions.UPDATED_AT }

/** What lists of pages have in common, whether they belong to a view or to a folder. */
export class PageListUtils {
  constructor(private readonly services: AppServices) {}

  getPageListViewOptions(type: PageListType, listId: string): ViewOptions {
    const { view, project } = this.services.entities
    return type === PageListType.PROJECT ? project.getProjectViewOptions(listId) : view.getViewOptions(listId)
  }

  /** The properties that a row can show. In a folder, the folder goes without saying. */
  getAllowedDisplayProperties(type: PageListType): string[] {
    const isFolder = type === PageListType.PROJECT
    return displayProperties.filter(property => !isFolder || !['project', 'breadcrumbs'].includes(property))
  }

  sortPagesByOrder(pages: readonly Document[], listId: string, type: PageListType): readonly Document[] {
    return sortPages(pages, listId, this.getPageListViewOptions(type, listId))
  }

  /** `rules` are those by which the list is narrowed at the moment. */
  async updateViewOptions(
    type: PageListType,
    listId: string,
    change: Partial<ViewOptions>,
    rules: readonly ViewRule[],
  ): Promise<void> {
    const { entities, tracking } = this.services
    const current = { ...unsetOptions, ...this.getPageListViewOptions(type, listId) }
    if (isEqual({ ...current, ...change }, current)) return
    const isFolder = type === PageListType.PROJECT
    const trackingType = isFolder ? 'Project' : tracking.resolveTypeFromView(listId)
    if (trackingType) tracking.trackDropdownEvent(trackingType, change, current)

    const viewOptions = { ...current, ...change }
    if (isFolder) {
      const properties = { ...useFolderStore().byId(listId)?.properties, viewOptions }
      return entities.folder.update({ id: listId, properties })
    }
    const view = entities.view.getViewById(listId)
    if (!view) return
    // All Pages lets the person choose whether it shows pages or days. A view of their own has no such choice, so the
    // present one becomes its definition.
    const [source, filters] = partition(rules, ({ property }) => property === 'dailyDoc')
    const definition = view.type === ViewType.ALL_PAGES ? pagesThatPass(source) : view.definition
    return entities.view.update({ ...view, definition, viewOptions }, filters)
  }

  /** Gives a page its place at an index among the others of its section, in a list that is sorted by hand. */
  placePage(listId: string, pageId: string, others: readonly Document[], index: number): void {
    const { page } = this.services.entities
    for (const [id, order] of placeDropped(others, pageId, index, listId)) {
      if (id === pageId) page.setPageListOrder(listId, id, order)
      else page.keepPageListOrder(listId, id, order)
    }
  }

  isGrouped(options: ViewOptions): boolean {
    return isGrouped(options)
  }
}
