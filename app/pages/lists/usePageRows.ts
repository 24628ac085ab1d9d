import { sortBy as inOrderOf } from 'lodash-es'
import { computed, inject } from 'vue'
import { sectionOf } from '@/entities/view/viewSections'
import { useServices } from '@/services'
import { rulesOf } from '@/shared/builtInViews'
import { GroupingOptions, PageListType, SortingOptions, ViewType } from '@/shared/constants'
import type { Document, ViewOptions } from '@/shared/records'
import { useTasksStore } from '@/store'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { buildRows } from '@/entities/view/buildRows'
import type { PageListRow, SectionId } from '@/entities/view/PageListRow'
import { useListFilters } from './useListFilters'
import { usePageListContext } from './usePageListContext'

interface PageRowsInput {
  pages: readonly Document[]
  /** The owner shows in place of the pages why there are none. */
  emptyFilterState?: boolean
}

const withoutAdder: ViewType[] = [ViewType.ARCHIVE, ViewType.TEMPLATES]

/** The rows of a list, from its pages and from how its person wants to see them. */
export function usePageRows(input: PageRowsInput) {
  const { entities, utils } = useServices()
  const { listId, listType, options } = usePageListContext()
  const { hasInteractiveFilters } = useListFilters()
  const tabData = inject(TabInjectionKeys.TAB_DATA)!
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA)!
  const tasks = useTasksStore()

  const view = computed(() => (listType === PageListType.VIEW ? entities.view.getViewById(listId) : null))
  const groupBy = computed(() => options.value.groupBy ?? GroupingOptions.NONE)
  const isEditing = computed(() => Boolean(view.value?.editing))
  const collapsedSections = computed(() => (tabData.value.collapsed ?? {}) as Record<string, boolean>)

  /** Like Active itself, a view that was made out of it has no section for pages without a status. */
  const listedAs = computed(() => {
    const isActive = rulesOf(view.value).some(rule => rule.property === 'pageStatus' && rule.operation === 'isSet')
    return isActive ? ViewType.ACTIVE : (view.value?.type ?? ViewType.CUSTOM)
  })
  const sections = computed(() => entities.view.listSections(options.value, listedAs.value, collapsedSections.value))

  /**
   * What is ticked in a list changes its page. While the list is open, both stay in their places, or the next task would
   * slip under the pointer.
   */
  const list = computed((before?: { options: ViewOptions; rows: readonly PageListRow[] }) => {
    const { showTasks, hideCompletedTasks, sortBy = SortingOptions.UPDATED_AT } = options.value
    const isSteady = showTasks && before?.options === options.value
    const standing = new Map(isSteady ? before.rows.map(row => [row.id, row]) : [])

    const tasksOf = ({ id }: Document) =>
      (entities.page.getPostprocessingMap(id).tasks ?? []).filter(taskId => {
        const task = tasks.byId(taskId)
        return task && !(hideCompletedTasks && task.completed && !standing.has(taskId))
      })
    const rows = buildRows({
      pages: input.pages,
      sections: sections.value,
      sectionOf: page => sectionOf(page, options.value),
      sort: (pages, section) => {
        const sorted = utils.pageList.sortPagesByOrder(pages, listId, listType)
        return isSteady && sortBy === SortingOptions.UPDATED_AT ? inPlaces(sorted, section, standing) : sorted
      },
      tasksOf: showTasks ? tasksOf : null,
      isEditing: isEditing.value,
      isFiltered: hasInteractiveFilters.value,
      canAddPages: !input.emptyFilterState && !(view.value && withoutAdder.includes(view.value.type)),
    })
    return { options: options.value, rows }
  })
  const rows = computed(() => list.value.rows)

  function handleCollapse(section: SectionId): void {
    const key = String(section)
    updateTabData({ collapsed: { ...collapsedSections.value, [key]: !collapsedSections.value[key] } })
  }

  return { rows, groupBy, isEditing, handleCollapse }
}

/** What is new in a section comes where it belongs, and the other pages go on in the order in which they stand. */
function inPlaces(
  sorted: readonly Document[],
  section: SectionId,
  standing: ReadonlyMap<SectionId, PageListRow>,
): readonly Document[] {
  const isStanding = ({ id }: Document) => standing.get(id)?.groupId === section
  const kept = inOrderOf(sorted.filter(isStanding), ({ id }) => standing.get(id)!.y).values()
  return sorted.map(page => (isStanding(page) ? kept.next().value! : page))
}
