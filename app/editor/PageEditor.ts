import { Editor } from '@tiptap/vue-3'
import { shallowRef } from 'vue'

/**
 * The engine's editor for a page that can be hidden (`useHiddenPages`). Hidden, it counts as destroyed for everybody who
 * asks. So whatever comes late for the page goes where it would go if the page had been closed.
 */
export class PageEditor extends Editor {
  private readonly hidden = shallowRef(false)

  get isHidden(): boolean {
    // The engine asks while it is being made.
    return this.hidden?.value ?? false
  }
  set isHidden(isHidden: boolean) {
    this.hidden.value = isHidden
  }

  override get isDestroyed(): boolean {
    return this.isHidden || super.isDestroyed
  }
}
