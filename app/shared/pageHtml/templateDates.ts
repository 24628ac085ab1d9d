import { endOfDay, isSameDay, startOfDay } from 'date-fns'
import { extractDate } from '../dates/dateObjects'
import { parseDayKey } from '../dates/days'
import { createRecurringTaskInstance, nextRecurringTaskInstance, taskRecurrenceRule } from '../dates/recurrence'
import { formatStoredDate, parseStoredDate } from '../dates/storedDateText'
import { idFromText } from '../idFromText'
import type { PageHtml, Task } from '../records'
import { findTasks } from './findInPage'
import { taskElementById, taskElementPattern } from './patterns'
import { removeTaskElement } from './removeElements'

type Dates = Pick<Task, 'start' | 'end' | 'rrule'>

/**
 * The text with which the page of a day ("yyyy-MM-dd") begins, from that of the template of days. Whoever compares such
 * a page with its template needs this text: it is the same on every device and at any time, down to the ids of the tasks.
 *
 * A task that the template dates has that day, at its own hour, unless its date is still to come. One that it repeats
 * stands only on the days of its rule, and does not repeat there: the template brings it again.
 */
export function templateOfDay(template: PageHtml, dayKey: string): PageHtml {
  const day = parseDayKey(dayKey)
  const dated = datedTasks(template).reduce((content, task) => {
    const repeats = taskRecurrenceRule(task)
    if (!repeats && extractDate(task.start)! > endOfDay(day)) return content
    const then = repeats ? nextRecurringTaskInstance(task, day) : createRecurringTaskInstance(task, day)
    const isDue = then && isSameDay(extractDate(then.start)!, day)
    return isDue ? withDates(content, task.id, then) : removeTaskElement(content, task.id, true)
  }, template)
  // A tick on one day is none on the others.
  return dated.replace(taskElementPattern, (task: string) =>
    task.replace(/ id="([^"]*)"/, (_attribute, id: string) => ` id="${idFromText(`${id} ${dayKey}`)}"`),
  )
}

/**
 * The text with which any other page begins that is made from a template now. No date that is over comes along, and what
 * repeats goes on with its next day. The tasks still have the ids of the template.
 */
export function templateOfNow(template: PageHtml, now = new Date()): PageHtml {
  return datedTasks(template).reduce((content, task) => {
    if (!isOver(task, startOfDay(now))) return content
    const next = nextRecurringTaskInstance(task, now)
    return withDates(content, task.id, next ? { ...next, rrule: task.rrule } : {})
  }, template)
}

/** What lasts until midnight is over then. */
function isOver({ start, end }: Task, today: Date): boolean {
  return end ? extractDate(end)! <= today : extractDate(start)! < today
}

function datedTasks(template: PageHtml): Task[] {
  return findTasks(template).flatMap(task => {
    const start = parseStoredDate(task.start)
    return start ? { ...task, start, end: parseStoredDate(task.end) } : []
  })
}

function withDates(content: PageHtml, id: string, { start, end, rrule }: Partial<Dates>): PageHtml {
  const written = Object.entries({ start: formatStoredDate(start), rrule, end: formatStoredDate(end) })
  const attributes = written.map(([name, value]) => (value ? ` ${name}="${value}"` : '')).join('')
  return content.replace(taskElementById(id), (item: string, tag: string) =>
    item.replace(tag, () => tag.replace(/ (?:start|end|rrule)="[^"]*"/g, '').replace(/>$/, () => `${attributes}>`)),
  )
}
