import { onBeforeUnmount, watch } from 'vue'
import { useServices } from '@/services'
import type { LinearViewDefinition } from '@/shared/linear'

const CACHE_TIME = 120_000

/** Has the issues of a view that is being edited fetched into the window, where the list finds them like any other. */
export function usePreview(
  edited: () => LinearViewDefinition | undefined,
  tellLoading: (isLoading: boolean) => void,
): void {
  const { linear } = useServices().entities
  const fetchedAt = new Map<string, number>()

  /** What the fetched issues depend on. A filter without a value does not count yet. */
  const keyOf = (view?: LinearViewDefinition) =>
    view && JSON.stringify([view.teamId, view.filters.filter(({ value }) => value?.length)])

  watch(
    () => keyOf(edited()),
    async (key, _previous, onCleanup) => {
      const view = edited()
      const isNeeded = key && view && Date.now() - (fetchedAt.get(key) ?? 0) >= CACHE_TIME
      tellLoading(Boolean(isNeeded))
      if (!isNeeded) return

      let isOutdated = false
      onCleanup(() => (isOutdated = true))
      const issues = await linear.fetchPreview(view).catch((error: unknown) => console.warn('No preview came', error))
      if (isOutdated) return
      tellLoading(false)
      if (!issues?.length) return
      fetchedAt.set(key, Date.now())
      linear.showMissing(issues)
    },
    { immediate: true },
  )
  onBeforeUnmount(() => tellLoading(false))
}
