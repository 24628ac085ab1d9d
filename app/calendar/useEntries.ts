import EventContextMenu from '@/entities/event/EventContextMenu.vue'
import { useServices } from '@/services'
import type { TaskCalendarItem } from '@/shared/records'
import type { CalendarEntryItem } from './calendarEntries'
import { eventOfItem } from './events/eventOfItem'

/** What every calendar does with its entries. */
export function useEntries() {
  const { contextMenu, entities } = useServices()

  function showTask(item: TaskCalendarItem, source: 'Timeline' | 'Mobile Timeline'): void {
    const { startObject: start, endObject: end, type: _type, ...task } = item
    void entities.task.showInContext({ ...task, start, end }, source)
  }

  function openMenu(item: CalendarEntryItem, click: MouseEvent): void {
    if (item.type !== 'event') return
    click.preventDefault()
    click.stopPropagation()
    void contextMenu.show(click, { component: EventContextMenu, bind: { event: eventOfItem(item) } })
  }

  return { showTask, openMenu }
}
