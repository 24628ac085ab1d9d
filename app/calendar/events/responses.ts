import {
  InterfaceDeleteCircle,
  InterfaceGeometricCircle,
  InterfaceHelpQuestionCircle,
  InterfaceValidationCheckCircle,
  type Icon,
} from '@/ui/icons'
import type { EventResponseStatus } from './attendance'

const colorOf = (name: string) => `var(--event-modal-attendees-row-status-color__${name})`

/** The answers to an invitation, in the order in which they are offered. */
export const responses: Record<EventResponseStatus, { label: string; icon: Icon; color: string }> = {
  accepted: { label: 'Going', icon: InterfaceValidationCheckCircle, color: colorOf('accept') },
  declined: { label: 'Not Going', icon: InterfaceDeleteCircle, color: colorOf('decline') },
  tentative: { label: 'Maybe', icon: InterfaceHelpQuestionCircle, color: colorOf('maybe') },
  needsAction: { label: 'Not Responded', icon: InterfaceGeometricCircle, color: 'var(--color-text-muted)' },
}
