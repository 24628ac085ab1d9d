import { GroupingOptions, IntegrationType, PageStatus, SortingOptions } from '@/shared/constants'
import type { ViewOptions } from '@/shared/records'
import { TrackingAction, TrackingActionSourceMeta } from './vocabulary'

/** How usage events name the options of a list and what changed in them. */

const actionsOfStatuses: Record<PageStatus, TrackingAction> = {
  [PageStatus.TODO]: TrackingAction.TODO,
  [PageStatus.IN_PROGRESS]: TrackingAction.IN_PROGRESS,
  [PageStatus.DONE]: TrackingAction.DONE,
}

const actionsOfSorting: Partial<Record<SortingOptions, TrackingAction>> = {
  [SortingOptions.MANUAL]: TrackingAction.SORT_BY_MANUAL,
  [SortingOptions.TITLE]: TrackingAction.SORT_BY_TITLE,
  [SortingOptions.UPDATED_AT]: TrackingAction.SORT_BY_UPDATED_AT,
  [SortingOptions.CREATED_AT]: TrackingAction.SORT_BY_CREATED_AT,
  [SortingOptions.ASSIGNEE]: TrackingAction.SORT_BY_ASSIGNEE,
  [SortingOptions.KEY]: TrackingAction.SORT_BY_KEY,
  [SortingOptions.PRIORITY]: TrackingAction.SORT_BY_PRIORITY,
}

const actionsOfGrouping: Record<GroupingOptions, TrackingAction> = {
  [GroupingOptions.NONE]: TrackingAction.GROUP_BY_NONE,
  [GroupingOptions.PAGE_STATUS]: TrackingAction.GROUP_BY_STATUS,
  [GroupingOptions.FOLDER]: TrackingAction.GROUP_BY_FOLDER,
}

const metaOfCalendars: Partial<Record<IntegrationType, TrackingActionSourceMeta>> = {
  [IntegrationType.GOOGLE_CALENDAR]: TrackingActionSourceMeta.GOOGLE_CALENDAR,
  [IntegrationType.ICS_CALENDAR]: TrackingActionSourceMeta.ICS_CALENDAR,
  [IntegrationType.APPLE_CALENDAR]: TrackingActionSourceMeta.APPLE_CALENDAR,
}

const metaOfProperties: Record<string, TrackingActionSourceMeta> = {
  status: TrackingActionSourceMeta.STATUS,
  icon: TrackingActionSourceMeta.ICON,
  tasks: TrackingActionSourceMeta.TASKS,
  date: TrackingActionSourceMeta.DATE,
  breadcrumbs: TrackingActionSourceMeta.BREADCRUMBS,
  updated: TrackingActionSourceMeta.UPDATED,
  created: TrackingActionSourceMeta.CREATED,
  type: TrackingActionSourceMeta.TYPE,
  priority: TrackingActionSourceMeta.PRIORITY,
  key: TrackingActionSourceMeta.KEY,
  labels: TrackingActionSourceMeta.LABELS,
  assignee: TrackingActionSourceMeta.ASSIGNEE,
  repository: TrackingActionSourceMeta.REPOSITORY,
  number: TrackingActionSourceMeta.NUMBER,
  links: TrackingActionSourceMeta.LINKS,
  comments: TrackingActionSourceMeta.COMMENTS,
}

export function resolveActionFromPageStatus(status: PageStatus | null | undefined): TrackingAction {
  return status ? actionsOfStatuses[status] : TrackingAction.NO_STATUS
}

export function resolveSortBy(sortBy: SortingOptions | undefined): TrackingAction | undefined {
  return sortBy && actionsOfSorting[sortBy]
}

export function resolveSortDirection(direction: ViewOptions['sortDirection']): TrackingActionSourceMeta | undefined {
  if (!direction) return undefined
  const { SORT_DIRECTION_ASCENDING, SORT_DIRECTION_DESCENDING } = TrackingActionSourceMeta
  return direction === 'asc' ? SORT_DIRECTION_ASCENDING : SORT_DIRECTION_DESCENDING
}

export function resolveGroupBy(groupBy: GroupingOptions | undefined): TrackingAction | undefined {
  return groupBy && actionsOfGrouping[groupBy]
}

export function resolveGroupingMeta(groupBy: GroupingOptions | undefined): TrackingActionSourceMeta {
  if (groupBy === GroupingOptions.PAGE_STATUS) return TrackingActionSourceMeta.GROUP_BY_STATUS
  if (groupBy === GroupingOptions.FOLDER) return TrackingActionSourceMeta.GROUP_BY_FOLDER
  return TrackingActionSourceMeta.GROUP_BY_NONE
}

export function resolveCalendarType(type: IntegrationType): TrackingActionSourceMeta | undefined {
  return metaOfCalendars[type]
}

/** Of the name by which a filter is shown, such as "Label" or "Folder". */
export function resolveFilterType(name: string): TrackingActionSourceMeta | undefined {
  const names = [name, `${name}s`].map(text => text.toLowerCase())
  return Object.values(TrackingActionSourceMeta).find(meta => names.includes(meta.toLowerCase()))
}

/** The property that one list shows and the other does not. */
export function resolveUpdatedDisplayProperty(
  before: readonly string[] = [],
  after: readonly string[] = [],
): TrackingActionSourceMeta | undefined {
  const changed = [
    ...before.filter(property => !after.includes(property)),
    ...after.filter(property => !before.includes(property)),
  ][0]
  return changed === undefined ? undefined : metaOfProperties[changed]
}

export interface OptionChange {
  action: TrackingAction | TrackingActionSourceMeta
  sourceMeta?: TrackingActionSourceMeta | TrackingAction
}

/** The event of one changed option; none for options that are no business of usage events. */
export function describeChange(
  option: string,
  changes: Partial<ViewOptions>,
  current: ViewOptions,
): OptionChange | undefined {
  const described = describedOptions[option]?.(changes, current)
  return described?.action ? { ...described, action: described.action } : undefined
}

const describedOptions: Record<string, (changes: Partial<ViewOptions>, current: ViewOptions) => Partial<OptionChange>> =
  {
    sortBy: ({ sortBy }, current) => ({
      action: resolveSortBy(sortBy),
      sourceMeta: resolveSortDirection(current.sortDirection),
    }),
    sortDirection: ({ sortDirection }, current) => ({
      action: resolveSortDirection(sortDirection),
      sourceMeta: resolveSortBy(current.sortBy),
    }),
    groupBy: ({ groupBy }) => ({ action: resolveGroupBy(groupBy) }),
    showTasks: ({ showTasks }) => ({ action: showTasks ? TrackingAction.SHOW_TASKS : TrackingAction.HIDE_TASKS }),
    hideCompletedTasks: ({ hideCompletedTasks }) => ({
      action: hideCompletedTasks ? TrackingAction.HIDE_COMPLETED_TASKS : TrackingAction.SHOW_COMPLETED_TASKS,
    }),
    selectedDisplayProperties({ selectedDisplayProperties: after = [] }, { selectedDisplayProperties: before = [] }) {
      const shows = after.length > before.length
      return {
        action: shows ? TrackingAction.SHOW_DISPLAY_PROPERTY : TrackingAction.HIDE_DISPLAY_PROPERTY,
        sourceMeta: resolveUpdatedDisplayProperty(before, after),
      }
    },
  }
