import { shallowRef, watch } from 'vue'
import { useServices } from '@/services'
import { isAccepted } from '@/shared/cloud'

export type SharedState = 'loading' | 'shown' | 'withdrawn' | 'unreachable'

/** Loads what is published under an id, again when the id changes. */
export function useShared<Shared>(
  kind: 'documents' | 'projects',
  id: () => string,
  prepare?: (shared: Shared) => void,
) {
  const { http } = useServices().cloudService
  const shared = shallowRef<Shared | null>(null)
  const state = shallowRef<SharedState>('loading')

  async function load(sharingUuid: string): Promise<void> {
    shared.value = null
    state.value = 'loading'
    const response = await http.request<Shared>('GET', `/api/sharing/${kind}/${encodeURIComponent(sharingUuid)}`, {
      token: null,
    })
    if (sharingUuid !== id()) return
    if (!isAccepted(response) || !response.data)
      return void (state.value = response.status === 404 ? 'withdrawn' : 'unreachable')

    prepare?.(response.data)
    shared.value = response.data
    state.value = 'shown'
  }

  watch(id, load, { immediate: true })
  return { shared, state }
}
