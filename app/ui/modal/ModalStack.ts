import { nextTick, shallowReactive, type Component } from 'vue'
import { hasDraft } from '../drafts'
import { isChoiceAwaited, typeAhead } from '../focus/heldKeys'
import { isAnswering, isTyping, whenNobodyTypes } from '../focus/typing'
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

/**
 * Dialogs above the whole window, each new one above the others.
 *
 * What a key or click has opened gets the keys at once. What opens by itself waits for a pause in the typing.
 */
export class ModalStack {
  private readonly modals: OpenModal[] = shallowReactive([])
  /** They wait until nobody types. */
  private readonly waiting = new Set<OpenModal>()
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
    if (isAnswering() || isChoiceAwaited()) this.open(modal)
    else void this.openUnasked(modal)
    return closed
  }

  private open(modal: OpenModal): void {
    this.modals.push(modal)
    const { component } = modal.options
    if (isLoader(component)) void typeAhead(() => whenLoaded(component))
  }

  private async openUnasked(modal: OpenModal): Promise<void> {
    if (isTyping()) {
      this.waiting.add(modal)
      await whenNobodyTypes()
      if (!this.waiting.delete(modal)) return
    }
    this.open(modal)
  }

  /** Closes the open modals of that name. */
  async hide(name: string): Promise<void> {
    const modals = [...this.list(name), ...this.waiting].filter(modal => modal.name === name)
    for (const modal of modals.reverse()) await this.close(modal)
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

  /** One with a name counts from the moment in which it was asked for, so that it is not opened twice. */
  isOpen(name?: string): boolean {
    return this.list(name).length > 0 || (name !== undefined && [...this.waiting].some(modal => modal.name === name))
  }

  /** Whether nothing is open that has to be answered or finished first. */
  mayLeave(): boolean {
    return this.modals.every(({ options }) => options.givesWay) && !hasDraft()
  }

  /** Resolves when its component is gone. */
  async close(modal: OpenModal): Promise<void> {
    const end = this.closing.get(modal)
    if (!end) return
    const isOpen = this.modals.includes(modal)
    if (!isOpen && !this.waiting.delete(modal)) return end.closed

    if (isOpen) this.modals.splice(this.modals.indexOf(modal), 1)
    await nextTick()
    this.closing.delete(modal)
    end.settle()
    const tellClosed = modal.options.on?.closed
    tellClosed?.()
  }
}
