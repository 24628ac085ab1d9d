import type { Node } from '@tiptap/pm/model'
import type { TaskNodeAttributes } from '@/entities/task/TaskEntityService'
import { parseStoredDate } from '@/shared/dates'
import type { Task } from '@/shared/records'

/** The task of a line as whoever changes its date needs it. Nobody of them uses the text, so that is left empty. */
export function taskOf(node: Node | undefined): Task | null {
  if (!node) return null
  const { id, completed, start, end, rrule } = node.attrs as TaskNodeAttributes
  return { id, completed, rrule, text: '', start: parseStoredDate(start), end: parseStoredDate(end) }
}
