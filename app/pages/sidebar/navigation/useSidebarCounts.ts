import { debounce } from 'lodash-es'
import { onBeforeUnmount, shallowRef, watch } from 'vue'
import { useServices } from '@/services'
import { useDocumentStore, useFolderStore } from '@/store'

const QUIET = 100
const LONGEST_WAIT = 1000

/** How many pages each view and project holds. To count is work that typing and an import do not have to wait for. */
export function useSidebarCounts() {
  const { sidebar } = useServices().utils
  const counts = shallowRef<ReadonlyMap<string, number>>(count())
  const countSoon = debounce(() => (counts.value = count()), QUIET, { maxWait: LONGEST_WAIT })

  function count(): Map<string, number> {
    const counted = sidebar.sidebarEntities.filter(entity => sidebar.showData(entity))
    return new Map(counted.map(entity => [entity.id, sidebar.sidebarCount(entity)]))
  }

  watch([() => useDocumentStore().list, () => useFolderStore().list, () => sidebar.sidebarEntities], () => countSoon())
  onBeforeUnmount(() => countSoon.cancel())

  return counts
}
