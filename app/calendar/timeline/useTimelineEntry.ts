import { computed } from 'vue'
import { useServices } from '@/services'
import type { CalendarEvent, Document, Task } from '@/shared/records'
import { openEventModal } from '@/shell/openEventModal'

/** An event, task or page of the day, with its kind as `type`. */
export type TimelineEntry =
  | (CalendarEvent & { type: 'event' })
  | (Omit<Task, 'type'> & { type: 'task' })
  | (Omit<Document, 'type'> & { type: 'page' })

/** What both kinds of row show and do. */
export function useTimelineEntry(entry: () => TimelineEntry) {
  const { entities, modalStack, utils } = useServices()

  const color = computed(() => {
    const shown = entry()
    if (shown.type === 'event') return utils.calendar.getEventColorOpacity(shown, 1)
    return shown.type === 'task' ? utils.calendar.getTaskColorOpacity(1) : utils.calendar.getPageColorOpacity(1)
  })
  const text = computed(() => {
    const shown = entry()
    if (shown.type === 'task') return entities.task.getSanitizedTaskText(shown.text)
    return (shown.type === 'event' ? shown.summary : shown.title) || 'Untitled'
  })
  const repeats = computed(() => Boolean((entry() as { recurrentId?: string }).recurrentId))

  function open(click: MouseEvent): void {
    const shown = entry()
    if (utils.isMobile) return
    if (shown.type === 'event') openEventModal(shown, modalStack)
    else if (shown.type === 'page') utils.calendar.onPageClick(shown, click)
    else void entities.task.showInContext({ ...shown, type: undefined }, 'Timeline')
  }

  return { color, text, repeats, open }
}
