import { useDocumentStore } from '@/store'
import type { EditorContext } from '../EditorContext'

export function isOnOtherPage({ documentId }: EditorContext): (taskId: string) => boolean {
  return taskId => {
    const pageId = useDocumentStore().taskMap.get(taskId)
    return pageId !== undefined && pageId !== documentId
  }
}
