import { shallowRef, type Component } from 'vue'
import { resolveComponent, type ShownContent } from '../shownComponent'

declare module '@/services' {
  interface AppServices {
    contextMenu: ContextMenuService
  }
}

/** In `bind`, `tab`, `group` and `invokeFrom` ("tab" or "sidebar") also fill the menu's slot "tab-options". */
export interface ContextMenuOptions extends ShownContent {
  /** Runs once, whatever closed the menu. */
  onClose?: () => void
}

export interface ContextMenuRequest extends ContextMenuOptions {
  readonly id: number
  readonly event: MouseEvent
  readonly component: Component
}

interface OpenRequest extends ContextMenuRequest {
  readonly settle: (isReplaced: boolean) => void
}

/**
 * The application's own right-click menus; one is open at a time. Who shows one also keeps the system's menu away
 * and the event from its parents.
 */
export class ContextMenuService {
  private readonly open = shallowRef<OpenRequest | null>(null)
  private lastId = 0

  /** The open menu; observable. */
  get contextMenu(): ContextMenuRequest | null {
    return this.open.value
  }

  /** Takes the place of an open menu. Resolves when this menu ends: with true when another one took its place. */
  show(event: MouseEvent, options: ContextMenuOptions): Promise<boolean> {
    this.end(true)
    return new Promise(settle => {
      this.open.value = {
        ...options,
        id: ++this.lastId,
        event,
        component: resolveComponent(options.component),
        settle,
      }
    })
  }

  hide(): void {
    this.end(false)
  }

  private end(isReplaced: boolean): void {
    const request = this.open.value
    if (!request) return
    this.open.value = null
    request.settle(isReplaced)
    request.onClose?.()
  }
}
