import { computed, inject } from 'vue'
import { sectionOf } from '@/entities/view/viewSections'
import { useServices } from '@/services'
import { rulesOf } from '@/shared/builtInViews'
import { GroupingOptions, PageListType, ViewType } from '@/shared/constants'
import type { Document } from '@/shared/records'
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

  function tasksOf({ id }: Document): readonly string[] {
    const ids = entities.page.getPostprocessingMap(id).tasks ?? []
    return ids.filter(taskId => {
      const task = tasks.byId(taskId)
      return task && !(options.value.hideCompletedTasks && task.completed)
    })
  }

  const rows = computed((): PageListRow[] =>
    buildRows({
      pages: input.pages,
      sections: sections.value,
      sectionOf: page => sectionOf(page, options.value),
      sort: pages => utils.pageList.sortPagesByOrder(pages, listId, listType),
      tasksOf: options.value.showTasks ? tasksOf : null,
      isEditing: isEditing.value,
      isFiltered: hasInteractiveFilters.value,
      canAddPages: !input.emptyFilterState && !(view.value && withoutAdder.includes(view.value.type)),
    }),
  )

  function handleCollapse(section: SectionId): void {
    const key = String(section)
    updateTabData({ collapsed: { ...collapsedSections.value, [key]: !collapsedSections.value[key] } })
  }

  return { rows, groupBy, isEditing, handleCollapse }
}
