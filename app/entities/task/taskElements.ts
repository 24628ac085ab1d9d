import { formatStoredDate, parseStoredDate } from '@/shared/dates'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import { extractLabels, readAttribute, taskElementPattern } from '@/shared/pageHtml/patterns'
import type { ParsedTask, Task } from '@/shared/records'
import { stringHash } from '@/shared/stringHash'

type TaskProperties = Pick<Task, 'id' | 'completed' | 'text'> & Partial<Pick<Task, 'start' | 'end' | 'rrule'>>

/** Shared by all tasks without labels, which are most. */
const none: readonly string[] = []
/** Matches tasks without dates, which are most. One expression for the whole is faster than reading five attributes. */
const undatedTask = /^ id="([\w-]+)" completed="(true|false)"$/

/** The tasks of a page by id. Of two elements with one id, the later one counts. */
export function readTasks(html: string): Record<string, ParsedTask> {
  // With ids as names, the engine would give each plain object a layout of its own, which is slow.
  const tasks = Object.create(null) as Record<string, ParsedTask>
  for (const [, attributes = '', text = ''] of html.matchAll(taskElementPattern)) {
    const task = readTask(attributes, text)
    tasks[task.id] = task
  }
  return tasks
}

function readTask(attributes: string, text: string): ParsedTask {
  const hash = stringHash(attributes + text)
  const labels = text.includes('#') ? extractLabels(text) : none
  const [, id, completed] = undatedTask.exec(attributes) ?? []
  const undated = { start: null, end: null, rrule: null }
  // Frozen objects become the task's record without being copied (see `RecordTable.merge`).
  if (id) return Object.freeze({ id, completed: completed === 'true', ...undated, text, labels, hash })
  return Object.freeze({
    id: readAttribute(attributes, 'id') ?? crypto.randomUUID(),
    completed: readAttribute(attributes, 'completed') === 'true',
    start: parseStoredDate(readAttribute(attributes, 'start')),
    end: parseStoredDate(readAttribute(attributes, 'end')),
    text,
    labels,
    rrule: readAttribute(attributes, 'rrule'),
    hash,
  })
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
