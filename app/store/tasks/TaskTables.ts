import { shallowReactive } from 'vue'
import { taskRecurrenceRule } from '@/shared/dates/recurrence'
import { isFromText } from '@/shared/idFromText'
import type { Task } from '@/shared/records'
import { agendaDaysOf, DueDayIndex } from '../records/datedRecords'
import { RecordIndex } from '../records/RecordIndex'
import { RecordTable } from '../records/RecordTable'

/**
 * `exception` is one occurrence of a repeating task that was completed or cancelled. `wordless` is a task without text:
 * Enter makes such a line, with the date of the line before. It is not listed under that date until something is typed
 * in it.
 */
type TaskKind = 'plain' | 'repeating' | 'exception' | 'wordless'

/** The tasks of the open vault, with an index for every question that is asked often. */
export class TaskTables {
  readonly tasks = new RecordTable<Task>()
  /** Plain tasks are left out: they are nearly all, and nobody looks for them by kind. */
  readonly byKind = new RecordIndex(this.tasks, task => (kindOf(task) === 'plain' ? [] : [kindOf(task)]))
  readonly exceptionsOf = new RecordIndex(this.tasks, task => (task.recurrentId ? [parentIdOf(task.recurrentId)] : []))
  readonly due = new DueDayIndex(this.tasks, task => kindOf(task) === 'plain')
  /** By the day in whose agenda they are. */
  readonly onAgenda = new RecordIndex(this.tasks, task => (kindOf(task) === 'plain' ? agendaDaysOf(task) : []))
  readonly openDue = new DueDayIndex(this.tasks, task => kindOf(task) === 'plain' && !task.completed)
  /** What a template gave to days, with a date. */
  readonly givenByWords = new RecordIndex(this.tasks, ({ id, start, text }) => (start && isFromText(id) ? [text] : []))
  /** By task id: the ids of the pages that hold it, the latest last. */
  private readonly holders = new Map<string, readonly string[]>()
  readonly pages = shallowReactive(this.holders)

  addToPage(taskIds: readonly string[], pageId: string): void {
    // Nearly every task is on one page only. All tasks of a page can share this list, which saves memory in a large
    // vault.
    const alone = [pageId]
    for (const id of taskIds)
      this.pages.set(id, this.holders.has(id) ? [...this.pagesWithout(id, pageId), pageId] : alone)
  }

  removeFromPage(taskIds: readonly string[], pageId: string): void {
    for (const id of taskIds) {
      const others = this.pagesWithout(id, pageId)
      if (others.length > 0) this.pages.set(id, others)
      else this.pages.delete(id)
    }
  }

  clear(): void {
    this.tasks.clear()
    this.pages.clear()
  }

  private pagesWithout(taskId: string, pageId: string): string[] {
    return (this.pages.get(taskId) ?? []).filter(id => id !== pageId)
  }
}

export function kindOf(task: Task): TaskKind {
  if (task.recurrentId) return 'exception'
  if (!task.text?.trim()) return 'wordless'
  // A repetition rule that comes from a file may be unreadable. Such a task counts as a plain one, so that it is listed
  // at least on its own day.
  return taskRecurrenceRule(task) ? 'repeating' : 'plain'
}

/** An occurrence's id begins with the id of its repeating task. */
export function parentIdOf(occurrenceId: string): string {
  return occurrenceId.split('__', 1)[0]!
}
