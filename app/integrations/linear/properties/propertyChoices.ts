/*
 * Builds the select items from which a property of an issue is chosen. The property decides which
 * records are asked of the Linear service, and one function per kind of record turns each into an
 * item with id, label and icon. Where a property can be empty, undefined goes through the same
 * function as the records and comes out as the item with the id null.
 */
import { LinearStateIcon } from '@/entities/icons'
import type { LinearEntityService } from '@/entities/linear/LinearEntityService'
import type * as linear from '@/shared/linear'
import {
  EntertainmentControlButtonPlayCircleAlternate,
  InterfaceDashboardLayoutSquare,
  LinearLabelIcon,
} from '@/ui/icons'
import type { SelectItem } from '@/ui/select/selectItem'
import LinearPriorityIcon from '../icons/LinearPriorityIcon.vue'
import LinearUserIcon from '../icons/LinearUserIcon.vue'

export type IssueProperty = 'state' | 'assignee' | 'priority' | 'labels' | 'project' | 'cycle'

export function stateItem(state: linear.LinearStateRecord): SelectItem {
  return { id: state.id, label: state.name, icon: { icon: LinearStateIcon, bind: { state } } }
}

export function priorityItem(priority: linear.LinearPriorityRecord): SelectItem {
  return { id: priority.id, label: priority.label, icon: { icon: LinearPriorityIcon, bind: { priority } } }
}

export function userItem(user?: linear.LinearUserRecord): SelectItem {
  return {
    id: user?.id ?? null,
    label: user?.displayName || 'Unassigned',
    icon: { icon: LinearUserIcon, bind: { user, size: 16 } },
  }
}

export function labelItem({ id, name, color }: linear.LinearLabelRecord): SelectItem {
  return { id, label: name, icon: { icon: LinearLabelIcon, size: '18', bind: { color } } }
}

export function projectItem(project?: linear.LinearProjectRecord): SelectItem {
  return {
    id: project?.id ?? null,
    label: project?.name ?? 'No Project',
    icon: { icon: InterfaceDashboardLayoutSquare, size: '12' },
  }
}

export function cycleItem(cycle?: linear.LinearCycleRecord): SelectItem {
  // A cycle without a name goes by its number, as in "Cycle 12".
  const label = cycle ? (cycle.name ?? `Cycle ${cycle.number}`) : 'No Cycle'
  return { id: cycle?.id ?? null, label, icon: { icon: EntertainmentControlButtonPlayCircleAlternate, size: '12' } }
}

/** The values that issues of this team can have, or that this issue can get. The choice of "none" has the id null. */
export function propertyChoices(
  linear: LinearEntityService,
  property: IssueProperty,
  teamId: string,
  issue?: linear.LinearIssueRecord,
): SelectItem[] {
  switch (property) {
    case 'state':
      return linear.teamStates(teamId).map(stateItem)
    case 'priority':
      return linear.linearPriorities.map(priorityItem)
    case 'assignee':
      // With an issue at hand its own possible assignees are listed, otherwise the users of the
      // team. "Unassigned" comes first in both cases.
      return [undefined, ...(issue ? linear.getAssignees(issue) : linear.teamUsers(teamId))].map(userItem)
    case 'labels':
      return linear.teamLabels(teamId).map(labelItem)
    case 'project':
      return [undefined, ...linear.teamProjects(teamId)].map(projectItem)
    case 'cycle':
      return cycleChoices(linear.teamCycles(teamId))
  }
}

function cycleChoices(cycles: linear.LinearCycleRecord[]): SelectItem[] {
  const now = Date.now()
  // Both bounds are strict, so a cycle that starts or ends at this very moment is not active. If
  // cycles overlap, the first one counts.
  const active = cycles.find(({ startsAt, endsAt }) => Date.parse(startsAt) < now && now < Date.parse(endsAt))
  const first = active ? [{ ...cycleItem(active), label: `${cycleItem(active).label} (Active)` }] : []
  // "No Cycle" leads, then the active one, then the rest in the order they came. The filter
  // compares objects, which works because the active one was found in the same array. Without an
  // active cycle it drops nothing.
  return [cycleItem(), ...first, ...cycles.filter(cycle => cycle !== active).map(cycleItem)]
}
