import type { Placement } from '@floating-ui/vue'
import { useOwnDropdown } from '../useOwnDropdown'
import LinearPropertyDropdown from './LinearPropertyDropdown.vue'
import type { IssueProperty } from './propertyChoices'

export const dropdownNames: Record<IssueProperty, string> = {
  state: 'linear-state-dropdown',
  assignee: 'linear-user-dropdown',
  priority: 'linear-priority-dropdown',
  labels: 'linear-label-dropdown',
  project: 'linear-project-dropdown',
  cycle: 'linear-cycle-dropdown',
}

export function usePropertyDropdown(issueId: () => string) {
  const { open, show } = useOwnDropdown()

  function openDropdown(property: IssueProperty, anchor?: EventTarget | null, placement?: Placement): void {
    show(dropdownNames[property], anchor, {
      component: LinearPropertyDropdown,
      bind: { issueId: issueId(), property },
      placement,
      retainFocus: true,
    })
  }

  return { openDropdown, isOpen: (property: IssueProperty) => open.value === dropdownNames[property] }
}
