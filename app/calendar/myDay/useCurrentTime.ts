import { onBeforeUnmount, shallowRef, type ShallowRef } from 'vue'
import { useServices } from '@/services'

const TICK = 5 * 60_000

/** The time, exact enough to tell today from yesterday. */
export function useCurrentTime(): Readonly<ShallowRef<Date>> {
  const now = shallowRef(new Date())
  const update = () => void (now.value = new Date())
  const interval = setInterval(update, TICK)
  const stop = useServices().events.on('new-day', update)
  onBeforeUnmount(() => {
    clearInterval(interval)
    stop()
  })
  return now
}
