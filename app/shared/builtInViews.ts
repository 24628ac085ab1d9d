import { GroupingOptions, SortingOptions, ViewType } from './constants'
import type { View, ViewDefinition, ViewOptions, ViewRule } from './records'

export const DEFAULT_VIEW_ICON = 'InterfaceFileDouble'

export function viewOptions(given: Partial<ViewOptions>): ViewOptions {
  return { sortDirection: 'desc', collapsed: {}, showTasks: false, hideCompletedTasks: false, ...given }
}

export function allOf(...definition: ViewRule[]): ViewDefinition {
  return [{ combine: 'and', definition }]
}

const isNoTemplate: ViewRule = { property: 'template', operation: 'neq', value: true }
export const isNoDay: ViewRule = { property: 'dailyDoc', operation: 'isNotSet', value: null }
const isNotArchived: ViewRule = { property: 'archived', operation: 'neq', value: true }

/** What every view made by hand begins with. */
const ordinaryPages = [isNoTemplate, isNoDay, isNotArchived]

/** A view's rules stand in one group, all of which have to hold. */
export function rulesOf(view: View | null): ViewRule[] {
  return (view?.definition ?? []).flatMap(entry =>
    'combine' in entry ? (entry.definition ?? []).filter((rule): rule is ViewRule => !('combine' in rule)) : [entry],
  )
}

export function isOrdinary({ property, operation }: ViewRule): boolean {
  return ordinaryPages.some(known => known.property === property && known.operation === operation)
}

/** The ordinary pages that pass the rules. One that asks for days takes the place of the one that leaves them out. */
export function pagesThatPass(rules: readonly ViewRule[]): ViewDefinition {
  const own = rules.filter(rule => !isOrdinary(rule))
  const others = ordinaryPages.filter(({ property }) => !own.some(rule => rule.property === property))
  return allOf(...others, ...own)
}

/** Fresh records at every call: a caller may change what it gets. */
export function defaultViews(): View[] {
  return [
    {
      id: ViewType.ACTIVE,
      isDefault: true,
      order: 0,
      type: ViewType.ACTIVE,
      name: 'Active',
      icon: 'InProgressIcon',
      color: '#577DCB',
      display: true,
      definition: allOf(
        isNoTemplate,
        isNoDay,
        { property: 'pageStatus', operation: 'isSet', value: null },
        isNotArchived,
      ),
      viewOptions: viewOptions({
        groupBy: GroupingOptions.PAGE_STATUS,
        sortBy: SortingOptions.MANUAL,
        selectedDisplayProperties: ['status', 'icon', 'project', 'tasks', 'date', 'updated'],
      }),
    },
    {
      id: ViewType.ALL_PAGES,
      isDefault: true,
      order: 500,
      type: ViewType.ALL_PAGES,
      name: 'All Pages',
      icon: 'InterfaceFileDouble',
      color: '#9283ED',
      display: true,
      definition: allOf(isNoTemplate, isNotArchived),
      viewOptions: viewOptions({
        sortBy: SortingOptions.UPDATED_AT,
        selectedDisplayProperties: ['icon', 'tasks', 'project', 'date', 'breadcrumbs', 'updated'],
      }),
    },
    {
      id: ViewType.ARCHIVE,
      isDefault: true,
      order: 1000,
      type: ViewType.ARCHIVE,
      name: 'Archive',
      icon: 'InterfaceContentArchive',
      color: '#626F83',
      display: true,
      // Days and templates too: nowhere else could anybody find them again.
      definition: allOf({ property: 'archived', operation: 'eq', value: true }),
      viewOptions: viewOptions({
        sortBy: SortingOptions.UPDATED_AT,
        selectedDisplayProperties: ['icon', 'updated'],
      }),
    },
  ]
}

export function templatesView(): View {
  return {
    id: ViewType.TEMPLATES,
    isDefault: true,
    isEditable: false,
    order: 0,
    type: ViewType.TEMPLATES,
    name: 'Templates',
    icon: 'InterfaceEditSwatch',
    color: '#626F83',
    display: false,
    definition: allOf({ property: 'template', operation: 'eq', value: true }, isNotArchived),
    viewOptions: viewOptions({
      sortBy: SortingOptions.UPDATED_AT,
      selectedDisplayProperties: ['icon', 'created'],
    }),
  }
}
