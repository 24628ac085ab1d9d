import type { HostEvent, HostEvents } from './HostEvents'

type Callback = (...data: unknown[]) => void

interface Kept {
  event: HostEvent
  data: unknown[]
  taken: () => void
}

/** Who listens to what the host tells this page. A reload begins with an empty table. */
export class HostEventTable {
  private readonly callbacks = new Map<HostEvent, Callback[]>()
  private kept: Kept[] = []

  on<Event extends HostEvent>(event: Event, callback: (...data: HostEvents[Event]) => void): void {
    this.callbacks.set(event, [...(this.callbacks.get(event) ?? []), callback as Callback])
    // Later, so that whoever subscribes in the same breath gets it too.
    if (this.kept.length > 0) queueMicrotask(() => this.deliverKept())
  }

  off(event: HostEvent): void {
    this.callbacks.delete(event)
  }

  /** Without `taken`, an event to which nobody listens is gone. */
  deliver(event: HostEvent, data: unknown[], taken?: () => void): void {
    const callbacks = this.callbacks.get(event)
    if (!callbacks) {
      if (taken) this.kept.push({ event, data, taken })
      return
    }
    for (const callback of callbacks) {
      try {
        callback(...data)
      } catch (error) {
        // The others under the key still have to hear of it.
        reportError(error)
      }
    }
    taken?.()
  }

  private deliverKept(): void {
    for (const { event, data, taken } of this.kept.splice(0)) this.deliver(event, data, taken)
  }
}
