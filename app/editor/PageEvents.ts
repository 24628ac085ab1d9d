import type { AppEventBus } from '@/bus/AppEventBus'

type Listener = (data: never) => void

/** Listens to "editor:" + page id + ":" + name, also after the editor has turned to another page. */
export class PageEvents {
  private readonly listeners: [name: string, listener: Listener][] = []
  private stops: (() => void)[] = []

  constructor(
    private readonly events: AppEventBus,
    private documentId: string | null,
  ) {}

  on<Data>(name: string, listener: (data: Data) => void): void {
    this.listeners.push([name, listener])
    this.follow(this.documentId)
  }

  follow(documentId: string | null): void {
    this.stop()
    this.documentId = documentId
    this.stops = this.listeners.map(([name, listener]) => this.events.on(`editor:${documentId}:${name}`, listener))
  }

  stop(): void {
    for (const stop of this.stops) stop()
    this.stops = []
  }
}
