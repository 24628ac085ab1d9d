import { isFromText } from '../idFromText'
import type { PageHtml, Task } from '../records'
import { findTasks } from './findInPage'
import { templateOfDay } from './templateDates'

interface Days<Row> {
  /** "yyyy-MM-dd" of the day on whose page the task stands. Other pages have none. */
  dayOf: (task: Row) => string | null | undefined
  /** What is given to later days does not count yet. */
  today: string
  /** The text of the template with which days begin now: today may have no page yet. */
  template: PageHtml
}

/**
 * The missed tasks that are still overdue. The others are over, since a template has given the same words to a later day.
 * Tasks remember that by their ids, so a change of the template brings nothing back.
 *
 * Both lists are of tasks with a date, and have their text as `findTasks` reads it. `dated` has at least all with the
 * words of the missed ones, also those that are done.
 */
export function notGivenAgain<Row extends Pick<Task, 'id' | 'text'>>(
  missed: readonly Row[],
  dated: readonly Row[],
  { dayOf, today, template }: Days<Row>,
): Row[] {
  const ofToday = findTasks(templateOfDay(template, today)).filter(({ start }) => start)
  /** By the words: the last day to which a template gave them. */
  const lastDays = new Map(ofToday.map(({ text }) => [text, today]))
  for (const task of dated) {
    const lastDay = lastDays.get(task.text) ?? ''
    if (lastDay === today || !isFromText(task.id)) continue
    const day = dayOf(task)
    if (day && day <= today && day > lastDay) lastDays.set(task.text, day)
  }
  return missed.filter(task => {
    const [day, lastDay] = [dayOf(task), lastDays.get(task.text)]
    return !day || !lastDay || day >= lastDay
  })
}
