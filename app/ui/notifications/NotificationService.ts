import { shallowReactive, type Component } from 'vue'
import type { TaskActions } from '@/shared/constants'
import type { Task } from '@/shared/records'
import { takePlace } from '../layers/layerStack'
import { windowPlaces } from '../namedScreens'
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

/** More would hide what the user is working on. */
const MAX_TOASTS = 4

/** The short notices of the window. A toast closes itself by emitting "close". */
export class NotificationService {
  readonly toasts: Toast[] = shallowReactive([])
  private lastId = 0

  show({ component, bind = {}, subject }: ToastRequest): void {
    const outdated = this.toasts.find(toast => subject && toast.subject === subject)
    if (outdated) this.close(outdated.id)
    this.toasts.push({ id: ++this.lastId, subject, component: resolveComponent(component), bind, zIndex: takePlace() })
    if (this.toasts.length > MAX_TOASTS) this.toasts.shift()
  }

  showTask(task: Task, action: TaskActions): void {
    this.show({ component: windowPlaces.taskNotification, bind: { task, action } })
  }

  close(id: number): void {
    const index = this.toasts.findIndex(toast => toast.id === id)
    if (index !== -1) this.toasts.splice(index, 1)
  }
}
