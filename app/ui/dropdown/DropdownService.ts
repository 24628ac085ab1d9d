import { shallowReactive, type Component, type ComponentPublicInstance } from 'vue'
import type { Placement, Strategy } from '@floating-ui/vue'
import { resolveComponent, type Listeners, type ShownContent } from '../shownComponent'
import { anchorElement } from './position'

declare module '@/services' {
  interface AppServices {
    dropdown: DropdownService
  }
}

export interface AnchorRectangle {
  getBoundingClientRect(): { x: number; y: number; width: number; height: number }
}

export type DropdownAnchor = Element | ComponentPublicInstance | AnchorRectangle

export type PositionModifier =
  /** Pixels along the anchor and away from it. */
  | { name: 'offset'; options: { offset: [along: number, away: number] } }
  | { name: 'preventOverflow'; options: { mainAxis?: boolean; padding?: number } }
  | { name: 'flip'; options: { fallbackPlacements?: Placement[]; boundary?: Element | null } }

export interface PositionOptions {
  placement?: Placement
  strategy?: Strategy
  modifiers?: PositionModifier[]
}

export interface DropdownOptions extends ShownContent {
  /** The anchor. Of reactive options it can change, and the dropdown follows. */
  parent: DropdownAnchor
  /** For `hide` and for readers of `dropdownList`. Other options of the same name replace the open one. */
  name?: string
  /** Runs once, whatever closed the dropdown. */
  onClose?: () => void
  positionOptions?: PositionOptions
  /** The focus stays where it is, or the content takes it by itself. */
  retainFocus?: boolean
  /** False: a press outside does not close it; whoever opened it does. */
  backdrop?: boolean
  /** A press outside closes it and still reaches what lies there. */
  preventBackdrop?: boolean
  animate?: boolean
}

export interface OpenDropdown {
  readonly id: number
  readonly name?: string
  readonly component: Component
  readonly bind: Record<string, unknown>
  readonly on: Listeners
  readonly options: DropdownOptions
}

/** Lists, pickers, previews and submenus that hang off an element. Several can be open at once. */
export class DropdownService {
  /** The open dropdowns, the newest last. */
  readonly dropdownList: OpenDropdown[] = shallowReactive([])
  private readonly elements = new WeakMap<OpenDropdown, HTMLElement>()
  private lastId = 0

  show(options: DropdownOptions): void {
    if (this.dropdownList.some(open => open.options === options)) return
    if (options.name) this.hide(options.name)
    this.dropdownList.push({
      id: ++this.lastId,
      name: options.name,
      component: resolveComponent(options.component),
      bind: options.bind ?? {},
      on: options.on ?? {},
      options,
    })
  }

  hide(name: string): void {
    const dropdown = this.dropdownList.find(open => open.name === name)
    if (dropdown) this.close(dropdown)
  }

  hideAll(): void {
    for (const dropdown of [...this.dropdownList].reverse()) this.close(dropdown)
  }

  /** Those that were opened from its content go first. */
  close(dropdown: OpenDropdown): void {
    if (!this.dropdownList.includes(dropdown)) return
    for (const nested of this.openedFrom(dropdown)) this.close(nested)

    this.dropdownList.splice(this.dropdownList.indexOf(dropdown), 1)
    dropdown.options.onClose?.()
  }

  /** Told by the container, which draws it. */
  place(dropdown: OpenDropdown, element: HTMLElement): void {
    this.elements.set(dropdown, element)
  }

  elementOf(dropdown: OpenDropdown): HTMLElement | null {
    return this.elements.get(dropdown) ?? null
  }

  private openedFrom(dropdown: OpenDropdown): OpenDropdown[] {
    const element = this.elementOf(dropdown)
    if (!element) return []
    return this.dropdownList.filter(open => element.contains(anchorElement(open.options.parent))).reverse()
  }
}
