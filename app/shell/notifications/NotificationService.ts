import { markRaw, shallowReactive, type Component } from 'vue'

declare module '@/services' {
  interface AppServices {
    notification: NotificationService
  }
}

export interface ToastRequest {
  /** Yields the toast, so that its code is fetched when it is first shown. */
  component: () => Promise<Component | { default: Component }>
  bind?: Record<string, unknown>
}

export interface Toast extends ToastRequest {
  id: string
}

/** The short notices of the window. They close by themselves. */
export class NotificationService {
  readonly toasts = shallowReactive<Toast[]>([])

  show(request: ToastRequest): void {
    this.toasts.push(markRaw({ ...request, id: crypto.randomUUID() }))
  }

  close(id: string): void {
    const index = this.toasts.findIndex(toast => toast.id === id)
    if (index >= 0) this.toasts.splice(index, 1)
  }
}
