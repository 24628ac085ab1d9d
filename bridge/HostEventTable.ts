import type { HostEvent, HostEvents } from './HostEvents'

type Callback = (...data: unknown[]) => unknown
/** Tells the host that it need not keep an event any longer. */
export type Taken = (failed?: boolean) => void

interface Kept {
  event: HostEvent
  data: unknown[]
  taken: Taken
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
  deliver(event: HostEvent, data: unknown[], taken?: Taken): void {
    const callbacks = this.callbacks.get(event)
    if (!callbacks) {
      if (taken) this.kept.push({ event, data, taken })
      return
    }
    const works: Promise<unknown>[] = []
    for (const callback of callbacks) {
      try {
        const work = callback(...data)
        if (work instanceof Promise) works.push(work)
      } catch (error) {
        // The others under the key still have to hear of it.
        reportError(error)
      }
    }
    if (works.length === 0) return taken?.()
    // A page that reloads in the middle of the work has not taken it.
    Promise.all(works).then(
      () => taken?.(),
      (error: unknown) => {
        reportError(error)
        taken?.(true)
      },
    )
  }

  private deliverKept(): void {
    for (const { event, data, taken } of this.kept.splice(0)) this.deliver(event, data, taken)
  }
}
