import { onBeforeUnmount, shallowRef, type ShallowRef } from 'vue'
import { useServices } from '@/services'

/** The current time. By default it is exact enough to tell today from yesterday. */
export function useCurrentTime(tick = 5 * 60_000): Readonly<ShallowRef<Date>> {
  const now = shallowRef(new Date())
  const update = () => void (now.value = new Date())
  const interval = setInterval(update, tick)
  const { events } = useServices()
  // The day or the entries have changed. What is past or next among the entries depends on the time as well.
  const stops = [events.on('new-day', update), events.on('refreshLocalEvents', update)]
  onBeforeUnmount(() => {
    clearInterval(interval)
    for (const stop of stops) stop()
  })
  return now
}
