import { onBeforeUnmount, onMounted } from 'vue'
import type { HostEvents } from '../../../bridge/HostEvents'

type Handler = (...data: never[]) => unknown

/** The bridge can only drop all callbacks of an event, so each event is subscribed once and handed on from here. */
const handlers = new Map<keyof HostEvents, Set<Handler>>()

function handlersOf(event: keyof HostEvents): Set<Handler> {
  const known = handlers.get(event)
  if (known) return known

  const added = new Set<Handler>()
  handlers.set(event, added)
  window.hostBridge?.on(event, async (...data) => {
    // By this failure the host knows that the text is not stored, and shows the Quick Capture window with it again.
    if (added.size === 0 && event.startsWith('quick-capture')) throw new Error('No vault is open to take a capture')
    await Promise.all([...added].map(handler => handler(...(data as never[]))))
  })
  return added
}

/** Hears the host for as long as the component is on screen. */
export function useHostEvent<Event extends keyof HostEvents>(
  event: Event,
  handler: (...data: HostEvents[Event]) => unknown,
): void {
  onMounted(() => handlersOf(event).add(handler))
  onBeforeUnmount(() => handlersOf(event).delete(handler))
}
