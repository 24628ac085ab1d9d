import type { Component } from 'vue'
import type { Router } from 'vue-router'
import type { AppServices } from '@/services'
import type { Adapter } from '../ServiceRegistry'

/** Modal components that workers may open by name; loaded when they are first needed. */
export type NamedModals = Record<string, Component>

/** Lets workers raise events in the window and lead it to another route. */
export class AppEventAdapter implements Adapter {
  constructor(
    private readonly services: Pick<AppServices, 'events' | 'readiness'>,
    private readonly router: Pick<Router, 'push'>,
  ) {}

  execute(operation: string, payload?: unknown): void {
    this.services.readiness.onAppReady(() => {
      if (operation === 'emit') {
        const { event, data } = payload as { event: string; data?: unknown }
        this.services.events.emit(event, data)
      }
      if (operation === 'redirect') void this.router.push((payload as { route: string }).route)
    })
  }
}

const NEW_SIDEBAR = 'NewSidebarModal'

export class ToastAdapter implements Adapter {
  constructor(
    private readonly services: Pick<AppServices, 'readiness' | 'notification' | 'modalStack'>,
    private readonly modals: NamedModals,
    private readonly toast: Component,
    private readonly isMobile: boolean,
  ) {}

  execute(operation: string, payload?: unknown): void {
    const { readiness, notification } = this.services
    if (operation === 'message' && readiness.isReady) {
      const { message } = payload as { message: string }
      notification.show({ component: this.toast, bind: { displayText: message } })
    }
    if (operation === 'sidebar-update' && !this.isMobile) readiness.onAppReady(() => this.showNewSidebar())
  }

  private showNewSidebar(): void {
    const component = this.modals[NEW_SIDEBAR]
    const isOpen = this.services.modalStack.list().some(modal => modal.bind?.modalName === NEW_SIDEBAR)
    if (component && !isOpen) this.services.modalStack.show({ component, bind: { modalName: NEW_SIDEBAR } })
  }
}

export class ModalAdapter implements Adapter {
  constructor(
    private readonly services: Pick<AppServices, 'readiness' | 'modalStack'>,
    private readonly modals: NamedModals,
  ) {}

  execute(operation: string, payload?: unknown): void {
    if (operation !== 'show') return
    const { component: name, bind = {} } = payload as { component: string; bind?: Record<string, unknown> }
    const component = Object.hasOwn(this.modals, name) ? this.modals[name] : undefined
    if (!component) throw new Error(`There is no modal named ${name}`)
    this.services.readiness.onAppReady(() => this.services.modalStack.show({ component, bind }))
  }
}
