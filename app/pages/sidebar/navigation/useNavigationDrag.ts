import { onBeforeUnmount } from 'vue'
import { useServices } from '@/services'
import { useSidebarStore } from '@/store'

export interface EntryData {
  /** The id of a view or a project. */
  viewId?: string
  name?: string
}

const HOLD_TO_DRAG = 150

/** An entry that is held for a moment is taken along by the pointer; a tab group can receive it. */
export function useNavigationDrag() {
  const { events } = useServices()
  const sidebar = useSidebarStore()
  let dragTimeout: ReturnType<typeof setTimeout> | null = null
  let hasLeft = false

  function handleMouseDown(event: MouseEvent, type: string, data: EntryData = {}): void {
    if (event.button !== 0) return
    cancelDrag()
    hasLeft = false
    event.currentTarget!.addEventListener('mouseleave', () => (hasLeft = true), { once: true })
    const { offsetX, offsetY, pageX, pageY } = event
    dragTimeout = setTimeout(() => {
      dragTimeout = null
      const entry = { id: data.viewId ?? type, name: data.name, type, data: { ...data } }
      sidebar.mutations.draggedMenuItem({ ...entry, offsetX, offsetY })
      events.emit('sidebar:dragstart', { pageX, pageY })
    }, HOLD_TO_DRAG)
    window.addEventListener('mouseup', cancelDrag, { once: true })
  }

  function cancelDrag(): void {
    if (dragTimeout) clearTimeout(dragTimeout)
    dragTimeout = null
  }
  onBeforeUnmount(cancelDrag)

  /** Somebody who presses slowly still clicks. Somebody who has moved the entry away and back does not. */
  function isClick(): boolean {
    cancelDrag()
    return !sidebar.draggedMenuItem || !hasLeft
  }

  return { handleMouseDown, isClick }
}
