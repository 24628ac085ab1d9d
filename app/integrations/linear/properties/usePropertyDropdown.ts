/*
 * Opens the dropdown for one property of an issue and tells whether it is open. The name of the
 * open dropdown is kept by useOwnDropdown, and the issue it was opened for is remembered here.
 */
import { ref } from 'vue'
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
  /** A row of a list may show another issue meanwhile. */
  const openedFor = ref('')

  function openDropdown(property: IssueProperty, anchor?: EventTarget | null, placement?: Placement): void {
    openedFor.value = issueId()
    show(dropdownNames[property], anchor, {
      component: LinearPropertyDropdown,
      bind: { issueId: issueId(), property },
      placement,
      retainFocus: true,
    })
  }

  // The name alone would not do: when a row has gone from one issue to another, the dropdown
  // opened for the first must not count as open for the second.
  const isOpen = (property: IssueProperty) => open.value === dropdownNames[property] && openedFor.value === issueId()
  return { openDropdown, isOpen }
}
