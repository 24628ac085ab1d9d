import { defineStore } from 'pinia'
import { shallowRef } from 'vue'

/** A page that is being dragged in a page list. */
export interface PageDrag {
  /** The view or folder whose list it is. */
  entityId: string
  data: { pageId: string }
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
