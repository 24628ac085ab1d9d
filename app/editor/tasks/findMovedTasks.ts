import { useDocumentStore, useTasksStore } from '@/store'

/** The ticked days of a repeating task belong to its id, which it keeps when it is cut here and put there. */
export function findMovedTasks(cutIds: readonly string[]): string[] {
  void useDocumentStore().flush()
  const { pageMap } = useTasksStore()
  return cutIds.filter(id => !pageMap.has(id))
}
