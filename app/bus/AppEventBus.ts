import type { AppEvents } from './AppEvents'

declare module '@/services' {
  interface AppServices {
    events: AppEventBus
  }
}

/** Named events of the window. A listener is removed by calling what `on` returned, so nobody removes another's. */
export class AppEventBus<Events extends { [Name in keyof Events]: unknown[] } = AppEvents> {
  private readonly listeners = new Map<PropertyKey, Set<(...data: never) => void>>()

  on<Name extends keyof Events>(event: Name, listener: (...data: Events[Name]) => void): () => void {
    const listeners = this.listeners.get(event) ?? new Set()
    this.listeners.set(event, listeners)
    listeners.add(listener)
    return () => this.off(event, listener)
  }

  once<Name extends keyof Events>(event: Name, listener: (...data: Events[Name]) => void): () => void {
    const stop = this.on(event, (...data) => {
      stop()
      listener(...data)
    })
    return stop
  }

  off<Name extends keyof Events>(event: Name, listener: (...data: Events[Name]) => void): void {
    const listeners = this.listeners.get(event)
    listeners?.delete(listener)
    if (listeners?.size === 0) this.listeners.delete(event)
  }

  isHeard(event: keyof Events): boolean {
    return this.listeners.has(event)
  }

  /** A listener that fails must not keep the others from hearing the event. */
  emit<Name extends keyof Events>(event: Name, ...data: Events[Name]): void {
    for (const listener of [...(this.listeners.get(event) ?? [])]) {
      try {
        listener(...(data as never))
      } catch (error) {
        console.error(`A listener of "${String(event)}" failed`, error)
      }
    }
  }
}
