import { formatStoredDate, parseStoredDate } from '@/shared/dates'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import type { FoundTask, ParsedTask, Task } from '@/shared/records'

type TaskProperties = Pick<Task, 'id' | 'completed' | 'text'> & Partial<Pick<Task, 'start' | 'end' | 'rrule'>>

/** The tasks of a page by id. Of two elements with one id, the later one counts. */
export function tasksById(found: readonly FoundTask[]): Record<string, ParsedTask> {
  // With ids as names, the engine would give each plain object a layout of its own, which is slow.
  const tasks = Object.create(null) as Record<string, ParsedTask>
  for (const task of found) {
    const [start, end] = [parseStoredDate(task.start), parseStoredDate(task.end)]
    // Frozen objects become the task's record without being copied (see `RecordTable.merge`).
    tasks[task.id] = Object.freeze({ ...task, start, end })
  }
  return tasks
}

/** The list item that stands for a task in a page. Its text is HTML already. */
export function taskElement({ id, completed, start, end, rrule, text }: TaskProperties): string {
  const attributes = Object.entries({
    'data-type': 'taskItemContent',
    id,
    completed: String(completed),
    start: formatStoredDate(start),
    end: formatStoredDate(end),
    rrule,
  })
  const written = attributes.map(([name, value]) => (value ? ` ${name}="${escapeAttribute(value)}"` : ''))
  return `<li><div${written.join('')}>${text}</div></li>`
}
