import { shallowReactive } from 'vue'
import { taskRecurrenceRule } from '@/shared/dates/recurrence'
import type { Task } from '@/shared/records'
import { DueDayIndex } from '../records/datedRecords'
import { RecordIndex } from '../records/RecordIndex'
import { RecordTable } from '../records/RecordTable'

/**
 * `exception` is one occurrence of a repeating task that was completed or cancelled. A task is `wordless`
 * while nothing is typed in the line that Enter has made, with the date of the line before: nobody means it yet.
 */
type TaskKind = 'plain' | 'repeating' | 'exception' | 'wordless'

/** The tasks of the open vault, with an index for every question that is asked often. */
export class TaskTables {
  readonly tasks = new RecordTable<Task>()
  /** Without the plain ones, which are nearly all. */
  readonly byKind = new RecordIndex(this.tasks, task => (kindOf(task) === 'plain' ? [] : [kindOf(task)]))
  readonly exceptionsOf = new RecordIndex(this.tasks, task => (task.recurrentId ? [parentIdOf(task.recurrentId)] : []))
  readonly due = new DueDayIndex(this.tasks, task => kindOf(task) === 'plain')
  readonly openDue = new DueDayIndex(this.tasks, task => kindOf(task) === 'plain' && !task.completed)
  /** By task id: the ids of the pages that hold it, the latest last. */
  private readonly holders = new Map<string, readonly string[]>()
  readonly pages = shallowReactive(this.holders)

  addToPage(taskIds: readonly string[], pageId: string): void {
    // Nearly every task is in one page only, and those can share their list.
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
  // A file can hold a rule that nobody can read. Its task is on its own day, not on none.
  return taskRecurrenceRule(task) ? 'repeating' : 'plain'
}

/** An occurrence's id begins with the id of its repeating task. */
export function parentIdOf(occurrenceId: string): string {
  return occurrenceId.split('__', 1)[0]!
}
