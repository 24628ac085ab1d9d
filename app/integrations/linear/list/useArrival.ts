import { shallowRef, watch, type ShallowRef } from 'vue'
import { useServices } from '@/services'

/** Milliseconds. What is stored reaches the window in batches. */
const BATCH_TIME = 500

/** Whether issues may still come into a view that is empty. */
export function useArrival(isEmpty: () => boolean): Readonly<ShallowRef<boolean>> {
  const { linear } = useServices().entities
  const mayFill = shallowRef(false)

  /** Changes when other teams are being loaded, or everything anew. */
  function loadKey(): string {
    const { data, lastRunTimestamp } = linear.getIntegration() ?? {}
    return JSON.stringify([data?.teams, Boolean(lastRunTimestamp)])
  }

  watch(
    [isEmpty, loadKey],
    async ([empty], _previous, onCleanup) => {
      let isOutdated = false
      onCleanup(() => (isOutdated = true))
      mayFill.value = empty
      if (!empty) return
      try {
        await linear.loadViews([])
        await new Promise(resolve => setTimeout(resolve, BATCH_TIME))
        if (!isOutdated) mayFill.value = false
      } catch (error) {
        console.warn('The issues are still on their way', error)
      }
    },
    { immediate: true },
  )
  return mayFill
}
