import type { Task } from '@/shared/records'
import type { TrackingAction } from '@/tracking'
import type { DateChangeOptions, TaskEntityService } from './TaskEntityService'

interface Times {
  start: Date
  end: Date | null
}

interface Chooser {
  /** The task as it is now: the picker stays open after some choices, and the next one begins with their result. */
  current: () => Task | null
  options: DateChangeOptions
  track: (action: TrackingAction) => void
}

/** What can be done with the date of a task, under the names of the date picker's events. */
export function taskDateChoices(service: TaskEntityService, { current, options, track }: Chooser) {
  function choose(action: TrackingAction | null, change: (task: Task) => Promise<void>): void {
    const task = current()
    if (!task) return
    void change(task)
    if (action) track(action)
  }

  return {
    today: () => choose('Set Today', task => service.setToday(task, options)),
    tomorrow: () => choose('Set Tomorrow', task => service.setTomorrow(task, options)),
    'next-week': () => choose('Set Next Week', task => service.setNextWeek(task, options)),
    select: (day: Date) => choose('Set Date', task => service.setDate(task, day, options)),
    'pick-time': (times: Times) => choose('Set Time', task => service.setTime(task, times, options)),
    'clear-time': () => choose('Clear Time', task => service.clearTime(task, options)),
    recurrence: (rrule: string | null) =>
      choose(rrule ? 'Set Recurrence' : null, task => service.setRecurrence(task, rrule, options)),
    clear: () => choose('Clear Date', task => service.clearDate(task, options)),
  }
}
