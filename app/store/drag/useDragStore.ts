import { defineStore } from 'pinia'
import { shallowRef } from 'vue'

/** A page that is being dragged in a page list. */
export interface PageDrag {
  /** The view or folder whose list it is. */
  entityId: string
  data: { pageId: string }
  /** The row as it was picked up: its picture follows the pointer. */
  row: {
    width: number
    /** From its left edge to the pointer. */
    offsetX: number
    /** The names of the properties that the list shows for its pages. */
    properties: ReadonlySet<string>
  }
}

export const useDragStore = defineStore('drag', () => {
  const dragData = shallowRef<PageDrag | null>(null)

  function setDrag(drag: PageDrag): void {
    dragData.value = drag
  }
  function clearDrag(): void {
    dragData.value = null
  }

  return { dragData, setDrag, clearDrag }
})
