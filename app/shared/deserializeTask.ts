import { deserializeTaskDateObject } from './dates/dateObjects'
import { isRecord } from './isRecord'
import { labelSlug } from './labels'
import type { StoredTask, Task } from './records'

/** A task as other devices and older versions send it: with labels as they were typed, or as records. */
type SentTask = Omit<StoredTask, 'labels'> & { labels?: unknown }

export function deserializeTask(task: SentTask): Task {
  return {
    ...task,
    localCompleted: task.completed,
    start: deserializeTaskDateObject(task.start),
    end: deserializeTaskDateObject(task.end),
    createdAt: task.createdAt && new Date(task.createdAt),
    updatedAt: task.updatedAt && new Date(task.updatedAt),
    labels: readLabels(task.labels),
  }
}

/** One unreadable label makes the list unreadable. */
function readLabels(labels: unknown): string[] {
  if (!Array.isArray(labels)) return []
  const names = labels.map((entry: unknown) => (isRecord(entry) ? entry.label : entry))
  return names.every(name => typeof name === 'string') ? names.map(name => `#${labelSlug(name)}`) : []
}
