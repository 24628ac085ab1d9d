import type { CalendarEvent, StoredDateObject, TaskDateObject } from '../../records'
import { deserializeTaskDateObject, extractDate } from '../dateObjects'
import type { DayNumber } from './dayNumbers'
import type { EventSeries } from './EventSeries'

/** A moved, changed or cancelled occurrence, by the day on which it would have been. */
export interface EventException extends Omit<Partial<CalendarEvent>, 'originalStartTime'> {
  originalStartTime?: TaskDateObject | StoredDateObject | null
}

/** Days of a series whose occurrences are alike. */
interface Stretch {
  model: CalendarEvent
  firstDay: DayNumber
  lastDay: DayNumber
  movedDays: number
  /** From where the rule has an occurrence to where it is. */
  move: (start: Date) => Date
}

export function originalStartOf({ originalStartTime }: EventException): TaskDateObject | null {
  return deserializeTaskDateObject(originalStartTime)
}

/** A series is one stretch, unless an occurrence was changed together with all that follow it. */
export function stretchesOf(
  event: CalendarEvent,
  series: EventSeries,
  exceptions: readonly EventException[],
): Stretch[] {
  const whole: Stretch = { model: event, firstDay: -Infinity, lastDay: Infinity, movedDays: 0, move: start => start }
  const changed = exceptions.flatMap(exception => (exception.changesFollowing && stretchFrom(exception)) || [])

  function stretchFrom(exception: EventException): Stretch | null {
    const original = originalStartOf(exception)
    const [firstDay, from] = [series.dayOf(original), extractDate(original)]
    if (firstDay === null || !from) return null
    const model = { ...event, ...exception, originalStartTime: null, changesFollowing: false }
    const to = extractDate(model.start) ?? from
    const movedDays = (series.dayOf(model.start ?? null) ?? firstDay) - firstDay
    const move = (start: Date) => series.moveAlike(start, from, to)
    return { model, firstDay, lastDay: Infinity, movedDays, move }
  }

  return [whole, ...changed.sort((a, b) => a.firstDay - b.firstDay)]
    .map((stretch, index, all) => ({ ...stretch, lastDay: (all[index + 1]?.firstDay ?? Infinity) - 1 }))
    .filter(({ model }) => model === event || model.status !== 'cancelled')
}
