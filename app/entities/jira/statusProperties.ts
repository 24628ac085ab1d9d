/*
 * Picks an icon and a colour for a Jira status from its category alone; its name and iconUrl play
 * no part.
 */
import type { JiraStatus } from '@/shared/jira'
import {
  InterfaceEditSelectAreaCircleDash,
  InterfaceGeometricCircleAlternate,
  InterfaceValidationCheckCircle,
} from '@/ui/icons'

export const unknownStatus: JiraStatus = { id: '', name: 'Unknown', iconUrl: '', statusCategory: 'UNKNOWN' }

export function getStatusProperties({ statusCategory }: JiraStatus = unknownStatus) {
  if (statusCategory === 'TODO') return { icon: InterfaceEditSelectAreaCircleDash, color: '#677589' }
  if (statusCategory === 'DONE') return { icon: InterfaceValidationCheckCircle, color: '#59B17C' }
  // Takes each category not named above, and so also a call without a status.
  return { icon: InterfaceGeometricCircleAlternate, color: '#4B7ED1' }
}
