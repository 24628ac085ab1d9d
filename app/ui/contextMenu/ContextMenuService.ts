import { shallowRef, type Component } from 'vue'
import type { AppServices } from '@/services'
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

export interface ContextMenuRequest {
  readonly event: MouseEvent
  readonly component: Component
  readonly options: ContextMenuOptions
}

interface OpenRequest extends ContextMenuRequest {
  settle: (replaced: boolean) => void
}

/** The application's own right-click menus. One is open at a time. */
export class ContextMenuService {
  private readonly open = shallowRef<OpenRequest | null>(null)

  constructor(protected readonly services: AppServices) {}

  /** The open menu; observable. */
  get contextMenu(): ContextMenuRequest | null {
    return this.open.value
  }

  /** Replaces an open menu. Resolves when this menu ends: with true when another one took its place. */
  show(event: MouseEvent, options: ContextMenuOptions): Promise<boolean> {
    this.end(true)
    return new Promise(settle => {
      this.open.value = { event, component: resolveComponent(options.component), options, settle }
    })
  }

  hide(): void {
    this.end(false)
  }

  private end(replaced: boolean): void {
    const request = this.open.value
    if (!request) return
    this.open.value = null
    request.settle(replaced)
    request.options.onClose?.()
  }
}
