import { shallowReactive, type Component } from 'vue'
import { resolveComponent, type ShownContent } from '../shownComponent'

declare module '@/services' {
  interface AppServices {
    modalStack: ModalStack
  }
}

/**
 * The component draws itself in a `ModalFrame`. Listeners receive the event's values and then the function that
 * closes the modal; "closed" comes after it has closed, however that happened.
 */
export interface ModalOptions extends ShownContent {
  /** For `hide` and `isOpen`. */
  name?: string
}

export interface OpenModal {
  readonly id: number
  readonly name?: string
  readonly component: Component
  readonly bind: Record<string, unknown>
  readonly options: ModalOptions
  /** Resolves when the modal has left the screen. */
  readonly closed: Promise<void>
}

interface Closing {
  settle: () => void
}

/** Dialogs above the whole window, each new one above the others. */
export class ModalStack {
  private readonly modals: OpenModal[] = shallowReactive([])
  private readonly closing = new WeakMap<OpenModal, Closing>()
  private lastId = 0

  /** Resolves when the modal has closed. */
  show(options: ModalOptions): Promise<void> {
    let settle = () => {}
    const closed = new Promise<void>(resolve => (settle = resolve))
    const modal: OpenModal = {
      id: ++this.lastId,
      name: options.name,
      component: resolveComponent(options.component),
      bind: options.bind ?? {},
      options,
      closed,
    }
    this.closing.set(modal, { settle })
    this.modals.push(modal)
    return closed
  }

  /** Closes the open modals of that name. */
  async hide(name: string): Promise<void> {
    await Promise.all(this.list(name).map(modal => this.close(modal)))
  }

  async hideAll(): Promise<void> {
    await Promise.all([...this.modals].reverse().map(modal => this.close(modal)))
  }

  /** The open modals, the topmost last; observable. */
  list(name?: string): OpenModal[] {
    return name === undefined ? [...this.modals] : this.modals.filter(modal => modal.name === name)
  }

  isOpen(name?: string): boolean {
    return this.list(name).length > 0
  }

  close(modal: OpenModal): Promise<void> {
    const index = this.modals.findIndex(open => open.id === modal.id)
    if (index !== -1) {
      this.modals.splice(index, 1)
      const listener = modal.options.on?.closed as (() => void) | undefined
      this.closing.get(modal)?.settle()
      listener?.()
    }
    return modal.closed
  }
}
