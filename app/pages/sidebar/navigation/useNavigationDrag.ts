import { useServices } from '@/services'
import { useSidebarStore } from '@/store'
import { usePointerDrag } from '../../lists/usePointerDrag'

export interface DraggableEntry {
  type: string
  /** The id is that of a view or a project. */
  data: { viewId?: string; name?: string }
}

/** An entry is taken along by the pointer; a tab group can receive it. */
export function useNavigationDrag() {
  const { events } = useServices()
  const { draggedMenuItem, clearDraggedItems } = useSidebarStore().mutations

  return usePointerDrag<DraggableEntry>({
    scroller: () => null,
    onStart({ type, data }, { offsetX, offsetY, pageX, pageY }) {
      draggedMenuItem({ id: data.viewId ?? type, name: data.name, type, data: { ...data }, offsetX, offsetY })
      events.emit('sidebar:dragstart', { pageX, pageY })
    },
    onEnd: isCancelled => isCancelled && clearDraggedItems(),
  })
}
