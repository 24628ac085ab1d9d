import { isSameDay, startOfDay } from 'date-fns'
import { computed } from 'vue'
import { EXCEPTION_CANCELLED } from '@/shared/constants'
import { extractDate } from '@/shared/dates/dateObjects'
import { toDayKey } from '@/shared/dates/days'
import { isInRange, type CalendarRange } from '@/shared/dates/ranges'
import {
  dateFromRecurringInstanceId,
  getRecurringTaskInstances,
  nextRecurringTaskInstance,
  previousRecurringTaskInstance,
} from '@/shared/dates/recurrence'
import { notGivenAgain } from '@/shared/pageHtml/notGivenAgain'
import type { Task, TaskCalendarItem } from '@/shared/records'
import { useAppSettingsStore } from '../appSettings/useAppSettingsStore'
import { useDocumentStore } from '../document/useDocumentStore'
import { calendarItemTimes } from '../records/calendarItemTimes'
import { latestStartFirst } from '../records/datedRecords'
import { lookup } from '../records/getters'
import { kindOf, parentIdOf, type TaskTables } from './TaskTables'

/** What screens ask about tasks. */
export function createTaskGetters(tables: TaskTables) {
  const { tasks, byKind, exceptionsOf, due, onAgenda, openDue, givenByWords, pages } = tables
  const recurringParents = computed((): readonly Task[] => byKind.rows('repeating'))

  /**
   * A task, or one occurrence of a repeating task, whose id names the day: "water__2024-03-05". Without an occurrence
   * on that day it answers the next one.
   */
  function byId(id: string): Task | null {
    if (!id.includes('__')) return tasks.get(id)
    const day = dateFromRecurringInstanceId(id)
    return byRecurrentId(id) ?? (day && recurringAfterDate(parentIdOf(id), day))
  }

  function byRecurrentId(occurrenceId: string): Task | null {
    const exception = tasks.get(occurrenceId)
    return exception?.recurrentId ? withTextOfParent(exception) : null
  }
  function recurringExceptionsById(parentId: string): Task[] {
    return exceptionsOf.rows(parentId)
  }
  function recurringParentByRecurringId(occurrenceId: string): Task | null {
    return byId(parentIdOf(occurrenceId))
  }

  /** The record of a completed day keeps the text that the task had then. Screens show the text that it has now. */
  function withTextOfParent(occurrence: Task): Task {
    const text = tasks.get(parentIdOf(occurrence.id))?.text
    return text && text !== occurrence.text ? { ...occurrence, text } : occurrence
  }
  /**
   * An occurrence that was completed or cancelled has a record of its own, which counts instead of the computed one.
   */
  function asRecorded(occurrence: Task | null): Task | null {
    return occurrence && (byRecurrentId(occurrence.id) ?? occurrence)
  }

  /**
   * Whether an occurrence is shown. Cancelled ones are not. Of a repeating task that is completed as a whole, only the
   * days stay on which it was done.
   */
  function isKept(occurrence: Task): boolean {
    if (occurrence.type === EXCEPTION_CANCELLED) return false
    return !occurrence.completed || byRecurrentId(occurrence.id) !== null
  }

  function recurringAfterDate(parentId: string, day: Date | number): Task | null {
    const parent = tasks.get(parentId)
    return parent && asRecorded(nextRecurringTaskInstance(parent, new Date(day)))
  }
  function recurringBeforeDate(parentId: string, day: Date | number): Task | null {
    const parent = tasks.get(parentId)
    return parent && asRecorded(previousRecurringTaskInstance(parent, new Date(day)))
  }

  /** The latest occurrence of each repeating task. A task that comes again on the day itself is not overdue. */
  function recurringInstancesOverdue(day: Date | number): Task[] {
    return recurringParents.value
      .map(parent => recurringBeforeDate(parent.id, day))
      .filter(last => last !== null && isKept(last) && !startsOn(last, day)) as Task[]
  }
  function recurringInstancesOn(day: Date): Task[] {
    const occurrences = recurringParents.value
      .map(parent => recurringAfterDate(parent.id, day))
      .filter(next => next !== null && isKept(next) && startsOn(next, day)) as Task[]
    return withDone(occurrences, { start: day, end: day })
  }
  function recurringInstancesRange(range: CalendarRange): Task[] {
    const occurrences = recurringParents.value.flatMap(parent =>
      getRecurringTaskInstances(parent, range)
        .map(occurrence => asRecorded(occurrence)!)
        .filter(isKept),
    )
    return withDone(occurrences, range)
  }

  /**
   * Adds the days on which a task was done before its rule changed. Example: a daily task was done on a Tuesday, and
   * now comes on Mondays only. It still stands, ticked, on that Tuesday.
   */
  function withDone(occurrences: Task[], { start, end }: CalendarRange): Task[] {
    const known = new Set(occurrences.map(({ id }) => id))
    const [first, last] = [toDayKey(start), toDayKey(end)]
    const done = byKind.rows('exception').filter(({ id, completed }) => {
      const dayKey = id.slice(-first.length)
      return completed && dayKey >= first && dayKey <= last && !known.has(id)
    })
    return [...occurrences, ...done.map(withTextOfParent)]
  }

  function calendarTaskList(range: CalendarRange): TaskCalendarItem[] {
    const occurrences = recurringInstancesRange(range).filter(occurrence => isInRange(occurrence, range))
    return [...due.inRange(range), ...occurrences].map(task => ({
      ...task,
      ...calendarItemTimes(task),
      type: 'task',
      name: task.text,
    }))
  }

  function review(day: Date | number): Task[] {
    const today = toDayKey(startOfDay(day))
    const { byId: pageById, dayTemplate: template, taskMap } = useDocumentStore()
    const dayOf = ({ id }: Task) => pageById(taskMap.get(id) ?? '')?.dailyDoc
    const occurrences = recurringInstancesOverdue(day).filter(occurrence => !occurrence.completed)
    const missed = openDue.before(today)
    const words = new Set(missed.map(({ text }) => text))
    const given = givenByWords.rowsWhere(text => words.has(text))
    return [...occurrences, ...notGivenAgain(missed, given, { dayOf, today, template })].sort(latestStartFirst)
  }

  /** The tasks of a day, without those on the day's own page: My Day shows that page below them. */
  function agenda(day: Date | number): Task[] {
    const date = startOfDay(day)
    const dayKey = toDayKey(date)
    const documents = useDocumentStore()
    const dailyPage = documents.byDailyDoc(dayKey)
    const onDailyPage = new Set(dailyPage && documents.postprocessingMap(dailyPage.id).tasks)
    const { agendaShowCompleted } = useAppSettingsStore().editorOptions
    return [...recurringInstancesOn(date), ...onAgenda.rows(dayKey)]
      .filter(task => (agendaShowCompleted || !task.completed) && !onDailyPage.has(task.id))
      .sort(latestStartFirst)
  }

  function byDocumentId(pageId: string): Task[] {
    const ids = useDocumentStore().taskIdsByPage(pageId)
    return ids.map(byId).filter(task => task !== null)
  }

  return {
    byId: lookup(byId),
    pageMap: computed((): ReadonlyMap<string, readonly string[]> => pages),
    length: computed((): number => tasks.list.length),
    recurringExceptions: computed((): readonly Task[] => byKind.rows('exception').map(withTextOfParent)),
    byRecurrentId: lookup(byRecurrentId),
    recurringExceptionsById: lookup(recurringExceptionsById),
    recurringParents,
    recurringParentByRecurringId: lookup(recurringParentByRecurringId),
    byDocumentId: lookup(byDocumentId),
    list: computed((): readonly Task[] => tasks.list.filter(task => !task.recurrentId)),
    listWithoutRecurringParents: computed((): readonly Task[] => tasks.list.filter(task => kindOf(task) === 'plain')),
    recurringAfterDate: lookup(recurringAfterDate),
    recurringBeforeDate: lookup(recurringBeforeDate),
    recurringInstancesOverdue: lookup(recurringInstancesOverdue),
    recurringInstancesRange: lookup(recurringInstancesRange),
    calendarTaskList: lookup(calendarTaskList),
    review: lookup(review),
    agenda: lookup(agenda),
  }
}

function startsOn(task: Task, day: Date | number): boolean {
  const start = extractDate(task.start)
  return start !== null && isSameDay(start, day)
}
