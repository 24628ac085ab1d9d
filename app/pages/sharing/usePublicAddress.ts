import { computed, shallowRef, watch } from 'vue'
import { useServices } from '@/services'
import { publicationOf } from '@/shared/publication'
import type { Document, Folder } from '@/shared/records'

/** Milliseconds. */
const BETWEEN_QUESTIONS = 500

/**
 * Where strangers read a page or a folder at the moment. While `isPending`, the cloud has not heard yet that it was published
 * or withdrawn, which takes days without a connection.
 */
export function usePublicAddress(table: 'documents' | 'projects', record: () => Document | Folder | null) {
  const { serviceRegistry } = useServices()
  const wanted = computed(() => publicationOf(record() ?? {}) ?? '')
  const address = shallowRef(wanted.value)

  watch(
    wanted,
    async (_wanted, _before, onCleanup) => {
      let isOutdated = false
      onCleanup(() => (isOutdated = true))
      const { id = '', vaultId = '' } = record() ?? {}
      while (!isOutdated) {
        const present = await serviceRegistry.invoke('database', 'database get public address', { vaultId, table, id })
        if (isOutdated) return
        if (typeof present === 'string') address.value = present
        if (present === wanted.value) return
        await new Promise(resolve => setTimeout(resolve, BETWEEN_QUESTIONS))
      }
    },
    { immediate: true },
  )

  return { address, isPending: computed(() => address.value !== wanted.value) }
}
