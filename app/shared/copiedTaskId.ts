import { idFromText } from './idFromText'

/**
 * A page's file holds the ids of its repeating tasks, so a copy of the file has them too. There they stand for tasks
 * with these ids.
 */
export function copiedTaskId(taskId: string, pageId: string): string {
  return idFromText(`${taskId} ${pageId}`)
}
