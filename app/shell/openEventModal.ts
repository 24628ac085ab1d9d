import type { AppServices } from '@/services'
import type { CalendarEvent } from '@/shared/records'
import { namedModals } from '@/ui/namedScreens'

/** The dialog that shows and edits one event. Its pickers change the dates, so they get them under other names. */
export function openEventModal(event: CalendarEvent, modalStack: AppServices['modalStack']): void {
  const bind = { event: { ...event, startObject: event.start, endObject: event.end } }
  void modalStack.show({ component: namedModals.EventModal, bind, givesWay: true })
}
