import type { AppServices } from '@/services'
import { isModalName, namedModals } from '@/ui/namedScreens'
import type { PayloadOf } from '@/shared/bus/requests'
import MiscNotification from '@/ui/notifications/MiscNotification.vue'
import type { Adapter } from '../ServiceRegistry'

/** Lets workers raise events in the window and lead it to another route. */
export class AppEventAdapter implements Adapter {
  constructor(private readonly services: Pick<AppServices, 'events' | 'readiness' | 'router'>) {}

  execute(operation: string, payload?: unknown): void {
    this.services.readiness.onAppReady(() => {
      if (operation === 'emit') {
        const { event, data } = payload as PayloadOf<'appEvents', 'emit'>
        this.services.events.emit(event, data as never)
      }
      if (operation === 'redirect') void this.services.router.push((payload as { route: string }).route)
    })
  }
}

const NEW_SIDEBAR = 'NewSidebarModal'

export class ToastAdapter implements Adapter {
  constructor(private readonly services: Pick<AppServices, 'config' | 'readiness' | 'notification' | 'modalStack'>) {}

  execute(operation: string, payload?: unknown): void {
    const { config, readiness, notification } = this.services
    if (operation === 'message') {
      const { message } = payload as { message: string }
      // That a vault could not be opened is said before there is a screen to say it on.
      readiness.onAppReady(() => notification.show({ component: MiscNotification, bind: { displayText: message } }))
    }
    if (operation === 'sidebar-update' && config.platform !== 'mobile') {
      readiness.onAppReady(() => this.showNewSidebar())
    }
  }

  private showNewSidebar(): void {
    const { modalStack } = this.services
    if (modalStack.isOpen(NEW_SIDEBAR)) return
    void modalStack.show({
      name: NEW_SIDEBAR,
      component: namedModals.NewSidebarModal,
      bind: { modalName: NEW_SIDEBAR },
    })
  }
}

export class ModalAdapter implements Adapter {
  constructor(private readonly services: Pick<AppServices, 'readiness' | 'modalStack'>) {}

  execute(operation: string, payload?: unknown): void {
    if (operation !== 'show') return
    const { component: name, bind = {} } = payload as { component: string; bind?: Record<string, unknown> }
    const component = isModalName(name) && namedModals[name]
    if (!component) throw new Error(`There is no modal named ${name}`)
    this.services.readiness.onAppReady(() => void this.services.modalStack.show({ component, bind }))
  }
}
