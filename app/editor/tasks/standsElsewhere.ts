import { useDocumentStore } from '@/store'
import type { EditorContext } from '../EditorContext'
import { isAsMade } from '../keyboard/pagesFromSelections'

/** A page that undoing takes back as well gives its tasks back. */
export function standsElsewhere(context: EditorContext): (taskId: string) => boolean {
  return taskId => {
    const pageId = useDocumentStore().taskMap.get(taskId)
    return pageId !== undefined && pageId !== context.documentId && !isAsMade(pageId, context.documentId)
  }
}
