import type { AppEventBus } from '@/bus/AppEventBus'
import type { AppEvents } from '@/bus/AppEvents'

type TaskListener = (...data: AppEvents[`editor:${string}:update-task`]) => void

/**
 * Passes on changes of tasks that were made outside of the editor, in My Day for example. The listeners stay when the
 * editor shows another page, and then hear of the tasks there.
 */
export class PageEvents {
  private readonly listeners: TaskListener[] = []
  private stops: (() => void)[] = []

  constructor(
    private readonly events: AppEventBus,
    private documentId: string | null,
  ) {}

  onTaskChange(listener: TaskListener): void {
    this.listeners.push(listener)
    this.follow(this.documentId)
  }

  follow(documentId: string | null): void {
    this.stop()
    this.documentId = documentId
    if (documentId === null) return
    this.stops = this.listeners.map(listener => this.events.on(`editor:${documentId}:update-task`, listener))
  }

  stop(): void {
    for (const stop of this.stops) stop()
    this.stops = []
  }
}
