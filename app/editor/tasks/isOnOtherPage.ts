import { useDocumentStore } from '@/store'
import type { EditorContext } from '../EditorContext'
import { isUnchangedSinceMade } from '../keyboard/pagesFromSelections'

/**
 * Whether a task is on another page. A page that was made from a selection does not count while it is unchanged:
 * undoing removes it, and its tasks come back here with their ids.
 */
export function isOnOtherPage(context: EditorContext): (taskId: string) => boolean {
  return taskId => {
    const pageId = useDocumentStore().taskMap.get(taskId)
    return pageId !== undefined && pageId !== context.documentId && !isUnchangedSinceMade(pageId, context.documentId)
  }
}
