import { useDocumentStore, useTasksStore } from '@/store'

/**
 * Of the tasks that were cut out, those that are on no other page. They are being moved and keep their ids when they
 * are pasted. A repeating task would otherwise lose its finished days, which are stored under its id.
 */
export function findMovedTasks(cutIds: readonly string[]): string[] {
  void useDocumentStore().flush()
  const { pageMap } = useTasksStore()
  return cutIds.filter(id => !pageMap.has(id))
}
