import { shallowReactive, type Component } from 'vue'
import type { TaskActions } from '@/shared/constants'
import type { Task } from '@/shared/records'
import { takePlace } from '../layers/layerStack'
import { windowPlaces } from '../namedScreens'
import MiscNotification from './MiscNotification.vue'
import { resolveComponent, type ShownContent } from '../shownComponent'

declare module '@/services' {
  interface AppServices {
    notification: NotificationService
  }
}

export interface ToastRequest extends Pick<ShownContent, 'component' | 'bind'> {
  /** Takes the place of an earlier toast with the same subject, which no longer holds. */
  subject?: string
}

export interface Toast {
  readonly id: number
  readonly subject?: string
  readonly component: Component
  readonly bind: Record<string, unknown>
  readonly zIndex: number
}

/** Milliseconds. What is done sooner needs no sign that it is under way. */
const MOMENT = 1000

/** More would hide what the user is working on. */
const MAX_TOASTS = 4

/** The short notices of the window. A toast closes itself by emitting "close". */
export class NotificationService {
  readonly toasts: Toast[] = shallowReactive([])
  private lastId = 0

  show({ component, bind = {}, subject }: ToastRequest): number {
    const outdated = this.toasts.find(toast => subject && toast.subject === subject)
    if (outdated) this.close(outdated.id)
    this.toasts.push({ id: ++this.lastId, subject, component: resolveComponent(component), bind, zIndex: takePlace() })
    if (this.toasts.length > MAX_TOASTS) this.toasts.shift()
    return this.lastId
  }

  /** Says what is under way, for as long as it is. */
  async during<Result>(displayText: string, work: Promise<Result>): Promise<Result> {
    let id = 0
    const show = () => (id = this.show({ component: MiscNotification, bind: { displayText, stays: true } }))
    const sign = setTimeout(show, MOMENT)
    try {
      return await work
    } finally {
      clearTimeout(sign)
      this.close(id)
    }
  }

  showTask(task: Task, action: TaskActions): void {
    this.show({ component: windowPlaces.taskNotification, bind: { task, action } })
  }

  close(id: number): void {
    const index = this.toasts.findIndex(toast => toast.id === id)
    if (index !== -1) this.toasts.splice(index, 1)
  }
}
