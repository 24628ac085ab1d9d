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

export type ToastRequest = Pick<ShownContent, 'component' | 'bind'>

export interface Toast {
  readonly id: number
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

  show({ component, bind = {} }: ToastRequest): void {
    this.toasts.push({ id: ++this.lastId, component: resolveComponent(component), bind, zIndex: takePlace() })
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
