import { groupBy } from 'lodash-es'
import { toDayKey } from '../dates/days'
import { findTasks } from '../pageHtml/findInPage'
import { notGivenAgain } from '../pageHtml/notGivenAgain'
import type { PageHtml, StoredDocument } from '../records'
import { readRecurringExceptions } from '../recurringExceptions'

/** A day on which a repeating task was done or left out. */
export interface SettledDay {
  taskId: string
  day: string
  isDone: boolean
}

/** What only the pages of days tell of tasks. */
export interface KnownDays {
  /** By the id of the repeating task. */
  settled: Partial<Record<string, SettledDay[]>>
  /** The ids of missed tasks that have come again, since a template has given the same words to a later day. */
  over: ReadonlySet<string>
}

/** `template` is the text with which days begin now. */
export function readDays(pages: Partial<StoredDocument>[], template: PageHtml): KnownDays {
  const settled = pages.flatMap(({ dailyDoc, properties }) => {
    const { completed, deleted } = readRecurringExceptions({ dailyDoc, properties })
    const asDays = (ids: string[], isDone: boolean) => ids.map(taskId => ({ taskId, day: dailyDoc!, isDone }))
    return [...asDays(completed, true), ...asDays(deleted, false)]
  })

  const today = toDayKey(new Date())
  const tasks = pages.flatMap(({ dailyDoc: day, content = '' }) =>
    day ? findTasks(content).map(({ id, text, completed }) => ({ id, text, completed, day })) : [],
  )
  const missed = tasks.filter(({ day, completed }) => !completed && day < today)
  const open = new Set(notGivenAgain(missed, tasks, { dayOf: ({ day }) => day, today, template }))
  const over = missed.filter(task => !open.has(task)).map(({ id }) => id)
  return { settled: groupBy(settled, 'taskId'), over: new Set(over) }
}
