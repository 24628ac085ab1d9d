import { addDays, nextMonday } from 'date-fns'
import { TaskActions } from '@/shared/constants'
import { formatStoredDate, localRule, parseStoredDate, timeFieldPattern } from '@/shared/dates'
import { findTasks } from '@/shared/pageHtml/findInPage'
import { taskElementById } from '@/shared/pageHtml/patterns'
import type { Document, ParsedTask, PostprocessingMap, Task } from '@/shared/records'
import { useAppSettingsStore, useDocumentStore, useTasksStore } from '@/store'
import { keepTextFromUndo } from '@/ui/focus/undoInOwnField'
import { EntityController } from '../EntityController'
import type { LabelDifference } from '../label/LabelEntityService'
import { plainPageWords } from '../page/plainPageWords'
import { occurrencesFromExceptions } from '../page/recurringExceptions'
import { findTaskPage, showTaskOnDesktop, showTaskOnMobile } from './showTask'
import { moveTaskToDay, spanAtTimes, spanWithoutTimes } from './taskDates'
import { taskElement, tasksById } from './taskElements'
import { closestStartTime, endTimeOptions, startTimeOptions } from './timeOptions'

type TaskChange = Partial<Task> & { id: string }

type Dates = Partial<Pick<Task, 'start' | 'end' | 'rrule' | 'completed'>>

export interface DateChangeOptions {
  /** Where the change came from, for the usage events. */
  origin?: string
  tabType?: string
  /** An editor writes the task with its new dates into the page that it shows. Without it, the store finds the page. */
  write?: (task: Task) => void
}

export interface PageContentChange {
  pageId: string
  oldData: Partial<PostprocessingMap>
  data: Partial<PostprocessingMap>
}

/** Attributes of a task's node in the editor; null clears one. */
export interface TaskNodeAttributes {
  id: string
  completed: boolean
  start: string | null
  end: string | null
  rrule: string | null
}

/** Tasks live in their pages. This turns them into records and back, and moves them in time. */
export class TaskEntityService extends EntityController<Task> {
  /** By task id: the ticked and cancelled days that went when it stopped repeating. */
  private readonly formerExceptions = new Map<string, readonly Task[]>()

  protected get store() {
    return useTasksStore()
  }

  // Tasks as they stand in a page

  parseTasksFromContent(html: string): Record<string, ParsedTask> {
    return tasksById(findTasks(html))
  }

  parseStoredDate = parseStoredDate
  formatStoredDate = formatStoredDate
  parseDateToAttribute = formatStoredDate
  taskRegex = ({ id }: { id: string }): RegExp => taskElementById(id)

  createFromProperties(task: Parameters<typeof taskElement>[0]): string {
    return taskElement(task)
  }

  createTaskHtml(id: string): string {
    return `<ul>${taskElement({ id, completed: false, text: '' })}</ul>`
  }

  addTaskToContent(html: string, element: string): string {
    return html.startsWith('<ul><li>') ? html.replace('<ul>', () => `<ul>${element}`) : `<ul>${element}</ul>${html}`
  }

  toNodeAttributes({ id, completed, start, end, rrule }: Task): TaskNodeAttributes {
    return { id, completed, start: formatStoredDate(start), end: formatStoredDate(end), rrule: rrule ?? null }
  }

  getSanitizedTaskText(html: string): string {
    return plainPageWords(html)
  }

  postprocessTasks(change: PageContentChange, page: Pick<Document, 'id'>): void {
    this.postprocessTasksBatch([{ change, page }])
  }

  /** Brings the records in line with pages that were read anew. A task that moved to another page keeps its record. */
  postprocessTasksBatch(changes: readonly { change: PageContentChange; page: Pick<Document, 'id'> }[]): void {
    const documents = useDocumentStore()
    const records: ParsedTask[] = []
    const repeating: string[] = []
    const removals: { tasks: string[]; page: Pick<Document, 'id'> }[] = []
    const labels: LabelDifference[] = []
    for (const { change, page } of changes) {
      const { added, removed, changed } = this.compareTasks(change)
      const found = change.data.fullTasks!
      for (const id of [...changed, ...added]) {
        const task = found[id]!
        const oldLabels = this.byId(id)?.labels ?? []
        records.push(task)
        if (oldLabels.length + task.labels.length > 0) labels.push({ id, oldLabels, newLabels: task.labels })
      }
      repeating.push(...added.filter(id => found[id]!.rrule))
      if (added.length) {
        documents.mutations.addToTaskMap({ tasks: added, doc: page })
        this.store.mutations.addToPageMap({ tasks: added, page })
      }
      if (removed.length) removals.push({ tasks: removed, page })
    }

    if (labels.length) this.context.entities.label.updateEntityBatch(labels, 'tasks')
    if (records.length) this.store.mutations.batchUpdate(records)
    if (repeating.length) this.recallExceptions(repeating)
    if (this.formerExceptions.size) queueMicrotask(() => this.restoreExceptions(records))
    for (const { tasks, page } of removals) this.forgetTasks(tasks, page)
  }

  /** Takes the tasks from the page, and deletes those that no other page holds. */
  forgetTasks(ids: readonly string[], page: Pick<Document, 'id'>): void {
    const { addToTaskMap, removeFromTaskMap } = useDocumentStore().mutations
    removeFromTaskMap({ tasks: ids, doc: page })
    this.store.mutations.removeFromPageMap({ tasks: ids, page })
    const orphans = ids.filter(id => {
      const otherPage = this.store.pageMap.get(id)?.at(-1)
      if (otherPage) addToTaskMap({ tasks: [id], doc: { id: otherPage } })
      return !otherPage
    })
    if (!orphans.length) return
    const labels = orphans.map(id => ({ id, oldLabels: this.byId(id)?.labels ?? [], newLabels: [] }))
    this.context.entities.label.updateEntityBatch(labels, 'tasks')
    this.store.mutations.delete(orphans)
  }

  // Changes

  /** The change reaches the page that holds the task, or for an occurrence the page of its day. */
  updateTask(change: TaskChange): Promise<void> {
    return this.store.update(change)
  }

  /** Of a task outside its page. */
  async onCompletedToggle(task: Task, delay: boolean): Promise<void> {
    keepTextFromUndo()
    const isComputed = task.recurrentId && (task.status === 'new' || !this.store.byRecurrentId(task.recurrentId))
    // Not waited for: the record is there at once, but it is stored only when a large vault has arrived.
    if (isComputed) void this.store.update({ ...task, status: 'created' })

    const completed = !this.store.isTicked(task)
    if (delay) this.store.queueStatus({ id: task.id, status: completed })
    else await this.updateTask({ id: task.id, completed })
    this.context.utils.haptics.light()
  }

  /** Applies the ticks in lists that still wait. */
  applyTicks(): void {
    this.store.flushStatus()
  }

  async setRecurrence(task: Task, rrule: string | null, options: DateChangeOptions = {}): Promise<void> {
    const { entities, tracking } = this.context
    if (rrule === null) {
      const exceptions = this.getRecurringExceptions(task.id)
      this.store.mutations.delete(exceptions.map(({ id }) => id))
      entities.page.removeFromExceptions(exceptions)
      if (exceptions.length) this.formerExceptions.set(task.id, exceptions)
    }
    tracking.trackEvent('task', { action: rrule === null ? 'recurrence-remove' : 'recurrence-add' })
    // What was done once is to be done again. As a finished series it would never come.
    const isReopened = rrule !== null && !task.rrule && task.completed
    await this.writeDates(task, { rrule, ...(isReopened && { completed: false }) }, options)
  }

  // Dates

  setToDate = moveTaskToDay

  async moveToDate(chosen: Task | null | undefined, day: Date, options: DateChangeOptions = {}): Promise<void> {
    const task = chosen && this.seriesAt(chosen)
    if (!task) return
    const moved = this.setToDate(task, day)
    const { notification, tracking, utils } = this.context
    const { start, end, rrule } = moved
    await this.writeDates(task, { start, end, ...(rrule && { rrule }) }, options)
    tracking.trackEvent('task', { action: 'schedule' })
    // A task from an editor comes without its text, which its record has.
    if (!utils.isMobile) notification.showTask?.({ ...moved, ...this.byId(task.id) }, TaskActions.SCHEDULE)
  }

  /**
   * A single occurrence cannot be moved, since no page could say so. Its repeating task moves instead, from the day of
   * that occurrence.
   */
  private seriesAt(task: Task): Task {
    const parent = task.recurrentId ? this.store.recurringParentByRecurringId(task.recurrentId) : null
    return parent ? { ...parent, start: task.start, end: task.end } : task
  }

  setToday(task: Task, options?: DateChangeOptions): Promise<void> {
    return this.setDate(task, new Date(), options)
  }

  setTomorrow(task: Task, options?: DateChangeOptions): Promise<void> {
    return this.setDate(task, addDays(new Date(), 1), options)
  }

  setNextWeek(task: Task, options?: DateChangeOptions): Promise<void> {
    return this.setDate(task, nextMonday(new Date()), options)
  }

  async setDate(task: Task, day: Date, options: DateChangeOptions = {}): Promise<void> {
    await this.moveToDate(task, day, options)
    this.trackReschedule(options)
  }

  setTime(task: Task, times: { start: Date; end: Date | null }, options?: DateChangeOptions): Promise<void> {
    return this.reschedule(task, { ...spanAtTimes(task, times), ...ruleToKeep(task) }, options)
  }

  clearTime(task: Task, options?: DateChangeOptions): Promise<void> {
    return this.reschedule(task, { ...spanWithoutTimes(task), ...ruleToKeep(task) }, options)
  }

  clearDate(task: Task, options?: DateChangeOptions): Promise<void> {
    return this.reschedule(task, { start: null, end: null, rrule: null }, options)
  }

  get timeFormat(): string {
    return timeFieldPattern(useAppSettingsStore().dateTimeOptions.timeFormat)
  }

  getStartTimes() {
    return startTimeOptions(this.timeFormat)
  }

  getEndTimes(start: Date) {
    return endTimeOptions(start, this.timeFormat)
  }

  getClosestValidTime(): string {
    return closestStartTime()
  }

  // Finding tasks

  isRecurrentException(task: Task): boolean {
    return Boolean(task.recurrentId)
  }

  getRecurringExceptions(parentId: string): Task[] {
    return this.store.recurringExceptionsById(parentId)
  }

  forgetExceptions(occurrences: readonly Task[]): void {
    this.store.mutations.delete(occurrences.map(({ id }) => id))
  }

  getPageMap() {
    return this.store.pageMap
  }

  getTaskPage(task: Task) {
    return findTaskPage(task)
  }

  showInContext(task: Task, source?: string): Promise<void> {
    if (source) this.context.tracking.trackEventV2('Task', { action: 'Focus', source })
    return this.context.utils.isMobile ? this.showInContextMobile(task) : this.showInContextDesktop(task)
  }

  showInContextDesktop(task: Task): Promise<void> {
    return showTaskOnDesktop(this.context, task)
  }

  showInContextMobile(task: Task): Promise<void> {
    return showTaskOnMobile(this.context, task)
  }

  async openRecurrentParent(occurrence: Task): Promise<void> {
    const parent = occurrence.recurrentId && this.store.recurringParentByRecurringId(occurrence.recurrentId)
    if (parent) await this.showInContext(parent)
  }

  /**
   * Ticks on single days are written on the pages of these days. Such a page may have been read before the task was
   * known, so it is read for them again.
   */
  private recallExceptions(taskIds: readonly string[]): void {
    const exceptions = taskIds.flatMap(id =>
      useDocumentStore()
        .pagesWithExceptionsOf(id)
        .flatMap(page => occurrencesFromExceptions(this.context, page, id)),
    )
    if (exceptions.length) this.store.mutations.batchUpdate(exceptions)
  }

  /** Whoever takes "No repeat" back, as with undo, finds the days ticked that were so before. */
  private restoreExceptions(tasks: readonly ParsedTask[]): void {
    for (const { id, rrule } of tasks) {
      if (!rrule) continue
      for (const occurrence of this.formerExceptions.get(id) ?? []) void this.updateTask(occurrence)
      this.formerExceptions.delete(id)
    }
  }

  private compareTasks({ oldData, data }: PageContentChange) {
    const after = data.tasks ?? []
    if (!oldData.tasks) return { added: after, removed: [], changed: [] }
    const before = new Set(oldData.tasks)
    const kept = new Set(after)
    return {
      added: after.filter(id => !before.has(id)),
      removed: [...before].filter(id => !kept.has(id)),
      changed: after.filter(id => before.has(id) && this.byId(id)?.hash !== data.fullTasks?.[id]?.hash),
    }
  }

  private async reschedule(task: Task, dates: Dates, options: DateChangeOptions = {}): Promise<void> {
    await this.writeDates(task, dates, options)
    this.trackReschedule(options)
  }

  private async writeDates(task: Task, dates: Dates, { write }: DateChangeOptions): Promise<void> {
    if (write) return write({ ...task, ...dates })
    keepTextFromUndo()
    await this.updateTask({ id: task.id, ...dates })
  }

  private trackReschedule({ origin, tabType }: DateChangeOptions): void {
    if (origin) this.context.tracking.trackEvent('task', { action: 'reschedule', origin, tabType })
  }
}

/**
 * The rule in local time (see `localRule`). Only the start that the task had until now tells in which time zone the
 * rule was written, so this comes before the start changes.
 */
function ruleToKeep({ rrule, start }: Task): Pick<Task, 'rrule'> {
  return rrule ? { rrule: localRule(rrule, start) } : {}
}
