import { debounce } from 'lodash-es'
import { onBeforeUnmount, shallowRef, watch } from 'vue'
import { useServices } from '@/services'
import { useDocumentStore, useFolderStore } from '@/store'

const QUIET = 100
const LONGEST_WAIT = 1000

/** How many pages each view and project holds. Typing and imports do not have to wait for the counting. */
export function useSidebarCounts() {
  const { sidebar } = useServices().utils
  const counts = shallowRef<ReadonlyMap<string, number | undefined>>(count())
  const countSoon = debounce(() => (counts.value = count()), QUIET, { maxWait: LONGEST_WAIT })

  function count(): Map<string, number | undefined> {
    const counted = sidebar.sidebarEntities.filter(entity => sidebar.showData(entity))
    return new Map(counted.map(entity => [entity.id, sidebar.sidebarCount(entity)]))
  }

  const documents = useDocumentStore()
  watch(
    [() => documents.list, () => documents.isLoaded, () => useFolderStore().list, () => sidebar.sidebarEntities],
    () => countSoon(),
  )
  onBeforeUnmount(() => countSoon.cancel())

  return counts
}
