import { computed, onBeforeUnmount, onMounted, shallowRef } from 'vue'
import { useServices } from '@/services'
import { useDragStore, useSidebarStore } from '@/store'

/** Where the pictures of dragged entries are drawn, for as long as something is dragged. */
export function useDragGhosts() {
  const { events } = useServices()
  const sidebar = useSidebarStore()
  const drag = useDragStore()
  const offsetLeft = shallowRef(0)
  const offsetTop = shallowRef(0)

  const draggedItem = computed(() => sidebar.draggedEntry)
  const draggingFolder = computed(() => draggedItem.value !== null)
  const draggingPage = computed(() => drag.dragData !== null)

  function follow({ pageX, pageY }: { pageX: number; pageY: number }): void {
    offsetLeft.value = pageX
    offsetTop.value = pageY
  }
  function followPointer(event: PointerEvent): void {
    if (draggingFolder.value || draggingPage.value) follow(event)
  }
  /** Later than everything that takes the dropped entry on this event. */
  function endDrag(): void {
    if (draggingFolder.value) setTimeout(() => sidebar.mutations.clearDraggedItems())
  }

  let stopListening = () => {}
  onMounted(() => {
    stopListening = events.on('sidebar:dragstart', follow)
    window.addEventListener('pointermove', followPointer, { passive: true })
    window.addEventListener('mouseup', endDrag)
  })
  onBeforeUnmount(() => {
    stopListening()
    window.removeEventListener('pointermove', followPointer)
    window.removeEventListener('mouseup', endDrag)
  })

  return { draggedItem, draggingFolder, draggingPage, offsetLeft, offsetTop }
}
