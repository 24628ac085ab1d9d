import { reactive, shallowReactive, toRefs } from 'vue'
import type { DropdownAnchor, DropdownOptions, DropdownService, PositionOptions } from '@/ui/dropdown/DropdownService'
import { suggestionKey, type Suggestion } from './Suggestion'
import SuggestionList from './SuggestionList.vue'

export interface PopupLook {
  label: string
  caption?: string
  positionOptions?: PositionOptions
}

/** Opens a list of suggestions beside the text and moves its highlight by the arrow keys. */
export class SuggestionPopup {
  private readonly name = `suggestions-${crypto.randomUUID()}`
  private readonly list = shallowReactive({ items: [] as Suggestion[], selectedIndex: 0 })
  private readonly options: DropdownOptions

  constructor(
    private readonly dropdown: DropdownService,
    { positionOptions, ...look }: PopupLook,
  ) {
    const { name, list } = this
    this.options = shallowReactive({
      name,
      component: SuggestionList,
      parent: document.body,
      positionOptions,
      retainFocus: true,
      backdrop: false,
      bind: reactive({ ...toRefs(list), ...look }),
      on: {
        select: (item: Suggestion) => item.choose(),
        'select:index': (index: number) => (list.selectedIndex = index),
      },
    })
  }

  get selected(): Suggestion | undefined {
    return this.list.items[this.list.selectedIndex]
  }

  /**
   * Shows the items; without any, the list is closed. The first has the highlight, unless the arrows are to give it.
   * Where it is kept, it stays on the item to which an arrow has moved it.
   */
  show(parent: DropdownAnchor, items: Suggestion[], { keepsHighlight = false, awaitsArrows = false } = {}): void {
    const { list } = this
    const kept = keepsHighlight && list.selectedIndex > 0 && this.selected
    const place = kept ? items.findIndex(item => suggestionKey(item) === suggestionKey(kept)) : -1
    list.selectedIndex = awaitsArrows ? -1 : Math.max(0, place)
    list.items = items
    if (items.length === 0) return this.dropdown.hide(this.name)

    this.options.parent = parent
    this.dropdown.show(this.options)
  }

  hide(): void {
    if (this.list.items.length > 0) this.list.items = []
    this.dropdown.hide(this.name)
  }

  /** Returns true if the key was an arrow that moved the highlight. */
  move({ key }: KeyboardEvent): boolean {
    const { list } = this
    const step = { ArrowDown: 1, ArrowUp: -1 }[key]
    if (!step || list.items.length === 0) return false
    const from = Math.max(list.selectedIndex, step === 1 ? -1 : 0)
    list.selectedIndex = (from + step + list.items.length) % list.items.length
    return true
  }
}
