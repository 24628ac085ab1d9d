import { addDays } from 'date-fns'
import type { Task } from '@/shared/records'
import type { TrackingAction } from '@/tracking'
import type { TaskChangeOrigin, TaskEntityService } from './TaskEntityService'

type Dates = Pick<Task, 'start' | 'end' | 'rrule'>
interface Times {
  start: Date
  end: Date | null
}

interface Chooser {
  /** The task as it is now: the picker stays open after some choices, and the next one begins with their result. */
  current(): Task | null
  origin: TaskChangeOrigin
  track(action: TrackingAction): void
  /** An editor writes the new dates into its page before the service hears of them. */
  write?(dates: Dates): void
}

/** What can be done with the date of a task, under the names of the date picker's events. */
export function taskDateChoices(service: TaskEntityService, chooser: Chooser) {
  const { origin } = chooser

  function choose(
    action: TrackingAction | null,
    change: (task: Task) => Partial<Dates>,
    tell: (task: Task) => Promise<void>,
  ) {
    const task = chooser.current()
    if (!task) return
    chooser.write?.({ ...task, ...change(task) })
    void tell(task)
    if (action) chooser.track(action)
  }

  function moveTo(action: TrackingAction, day: Date): void {
    choose(
      action,
      task => service.setToDate(task, day),
      task => service.setDate(task, day, origin),
    )
  }

  return {
    today: () => moveTo('Set Today', new Date()),
    tomorrow: () => moveTo('Set Tomorrow', addDays(new Date(), 1)),
    'next-week': () =>
      choose(
        'Set Next Week',
        task => service.setDateToNextWeek(task),
        task => service.setNextWeek(task, origin),
      ),
    select: (day: Date) => moveTo('Set Date', day),
    'pick-time': (times: Times) =>
      choose(
        'Set Time',
        task => service.createDateTimeObject(task, times),
        task => service.setTime(task, times, origin),
      ),
    'clear-time': () =>
      choose(
        'Clear Time',
        task => service.clearDateTime(task),
        task => service.clearTime(task, origin),
      ),
    recurrence: (rrule: string | null) =>
      choose(
        rrule ? 'Set Recurrence' : null,
        () => ({ rrule }),
        task => service.setRecurrence(task, rrule),
      ),
    clear: () =>
      choose(
        'Clear Date',
        () => ({ start: null, end: null, rrule: null }),
        task => service.clearDate(task, origin),
      ),
  }
}
