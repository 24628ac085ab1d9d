type Listener = (...data: unknown[]) => void

/** Typed listeners, called in the order in which they came. */
export class Emitter<Events extends { [Event in keyof Events]: unknown[] }> {
  private readonly listeners = new Map<keyof Events, Listener[]>()

  on<Event extends keyof Events>(event: Event, listener: (...data: Events[Event]) => void): void {
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), listener as Listener])
  }

  emit<Event extends keyof Events>(event: Event, ...data: Events[Event]): void {
    for (const listener of this.listeners.get(event) ?? []) listener(...data)
  }
}
