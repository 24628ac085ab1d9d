import { nextTick, shallowReactive, type Component } from 'vue'
import { hasDraft } from '../drafts'
import { typeAhead } from '../focus/heldKeys'
import { isLoader, resolveComponent, whenLoaded, type ShownContent } from '../shownComponent'

declare module '@/services' {
  interface AppServices {
    modalStack: ModalStack
  }
}

/**
 * The component draws itself in a `ModalFrame`. Listeners receive the event's values and then the function that
 * closes the modal; "closed" comes when it has closed, however that happened.
 */
export interface ModalOptions extends ShownContent {
  /** For `hide`, `list` and `isOpen`. */
  name?: string
  /** It only shows or finds something: keys that lead to another page close it. Above other dialogs they do nothing. */
  givesWay?: boolean
}

export interface OpenModal {
  readonly id: number
  readonly name?: string
  readonly component: Component
  readonly bind: Record<string, unknown>
  readonly options: ModalOptions
}

/** Dialogs above the whole window, each new one above the others. */
export class ModalStack {
  private readonly modals: OpenModal[] = shallowReactive([])
  private readonly closing = new Map<OpenModal, { closed: Promise<void>; settle: () => void }>()
  private lastId = 0

  /** Resolves when the modal has closed. */
  show(options: ModalOptions): Promise<void> {
    const modal: OpenModal = {
      id: ++this.lastId,
      name: options.name,
      component: resolveComponent(options.component),
      bind: options.bind ?? {},
      options,
    }
    let settle = () => {}
    const closed = new Promise<void>(resolve => (settle = resolve))
    this.closing.set(modal, { closed, settle })
    this.modals.push(modal)
    const { component } = options
    if (isLoader(component)) void typeAhead(() => whenLoaded(component))
    return closed
  }

  /** Closes the open modals of that name. */
  async hide(name: string): Promise<void> {
    for (const modal of this.list(name).reverse()) await this.close(modal)
  }

  async hideAll(): Promise<void> {
    await Promise.all(
      this.list()
        .reverse()
        .map(modal => this.close(modal)),
    )
  }

  /** The open modals, the topmost last; observable. */
  list(name?: string): OpenModal[] {
    return this.modals.filter(modal => name === undefined || modal.name === name)
  }

  isOpen(name?: string): boolean {
    return this.list(name).length > 0
  }

  /** Whether nothing is open that has to be answered or finished first. */
  mayLeave(): boolean {
    return this.modals.every(({ options }) => options.givesWay) && !hasDraft()
  }

  /** Resolves when its component is gone. */
  async close(modal: OpenModal): Promise<void> {
    const end = this.closing.get(modal)
    if (!end) return
    if (!this.modals.includes(modal)) return end.closed

    this.modals.splice(this.modals.indexOf(modal), 1)
    await nextTick()
    this.closing.delete(modal)
    end.settle()
    const tellClosed = modal.options.on?.closed
    tellClosed?.()
  }
}
