import { endOfDay } from 'date-fns'
import { computed, type ComputedRef, type Ref } from 'vue'
import { toDayKey, type CalendarRange } from '@/shared/dates'
import { localDayNumber, localMidnight } from '@/shared/dates/recurrence/dayNumbers'
import { eventsIn, pagesIn, tasksIn, type CalendarEntryItem } from '../calendarEntries'
import { entriesByDay } from './entriesByDay'

export const DAY_HEADER = { height: 46, indent: 0 }
export const ENTITY = { height: 60, indent: 41 }

/** A day's header, or with `entry` one of the rows under it. */
export interface MyDayPanelItem {
  ref: string
  date: Date
  dayKey: string
  entry: CalendarEntryItem | null
  y: number
  height: number
}

interface ListedDay {
  date: Date
  dayKey: string
  entries: CalendarEntryItem[]
}

/** Days that are gathered at a time, and then kept. So one more week costs the same, however many are loaded. */
const STRETCH = 28

/** The rows of the loaded days, each with its place. */
export function usePanelItems(range: Ref<CalendarRange>): ComputedRef<MyDayPanelItem[]> {
  let stretches = new Map<number, ComputedRef<ListedDay[]>>()

  return computed(() => {
    const [first, last] = [localDayNumber(range.value.start), localDayNumber(range.value.end)]
    const known = stretches
    stretches = new Map()
    const items: MyDayPanelItem[] = []
    let y = 0
    for (let day = first; day <= last; day++) {
      const index = Math.floor(day / STRETCH)
      const stretch = stretches.get(index) ?? known.get(index) ?? gather(index * STRETCH)
      stretches.set(index, stretch)
      const { date, dayKey, entries } = stretch.value[day - index * STRETCH]!
      for (const entry of [null, ...entries]) {
        const { height } = entry ? ENTITY : DAY_HEADER
        items.push({ ref: entry ? `${entry.id}-${dayKey}` : dayKey, date, dayKey, entry, y, height })
        y += height
      }
    }
    return items
  })
}

function gather(firstDay: number): ComputedRef<ListedDay[]> {
  const range = { start: localMidnight(firstDay), end: endOfDay(localMidnight(firstDay + STRETCH - 1)) }
  // Three lists and not one, so that typing in a task does not look through thousands of events.
  const events = computed(() => eventsIn(range))
  const tasks = computed(() => tasksIn(range))
  const pages = computed(() => pagesIn(range))
  return computed(() => {
    const byDay = entriesByDay<CalendarEntryItem>([...events.value, ...tasks.value, ...pages.value], range)
    return Array.from({ length: STRETCH }, (_, index) => {
      const date = localMidnight(firstDay + index)
      return { date, dayKey: toDayKey(date), entries: byDay.get(toDayKey(date)) ?? [] }
    })
  })
}
