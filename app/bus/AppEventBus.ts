declare module '@/services' {
  interface AppServices {
    events: AppEventBus
  }
}

export type AppEventListener = (data: never) => void

/** Named events of the window. A listener is removed by calling what `on` returned, so nobody removes another's. */
export class AppEventBus {
  private readonly listeners = new Map<string, Set<AppEventListener>>()

  on<Data = void>(event: string, listener: (data: Data) => void): () => void {
    const listeners = this.listeners.get(event) ?? new Set()
    this.listeners.set(event, listeners)
    listeners.add(listener)
    return () => this.off(event, listener)
  }

  once<Data = void>(event: string, listener: (data: Data) => void): () => void {
    const stop = this.on<Data>(event, data => {
      stop()
      listener(data)
    })
    return stop
  }

  off<Data = void>(event: string, listener: (data: Data) => void): void {
    const listeners = this.listeners.get(event)
    listeners?.delete(listener)
    if (listeners?.size === 0) this.listeners.delete(event)
  }

  isHeard(event: string): boolean {
    return this.listeners.has(event)
  }

  /** A listener that fails must not keep the others from hearing the event. */
  emit(event: string, data?: unknown): void {
    for (const listener of [...(this.listeners.get(event) ?? [])]) {
      try {
        listener(data as never)
      } catch (error) {
        console.error(`A listener of "${event}" failed`, error)
      }
    }
  }
}
