import Sortable, { type SortableEvent } from 'sortablejs'
import { onBeforeUnmount, onMounted, type Ref } from 'vue'
import { useServices } from '@/services'
import type { Tab, TabGroup } from '@/shared/records'
import { useTabsStore } from '@/store'
import { putBack } from '@/ui/putBack'
import { LONGEST_SLIP } from '@/ui/steadyClicks'

/** Dragging tabs within their strip and to the strips of other groups. */
export function useTabSorting(strip: Ref<HTMLElement | null>, dropTab: (tab: Tab, origin: TabGroup) => boolean): void {
  const services = useServices()
  const store = useTabsStore()
  let sortable: Sortable | null = null

  function start({ item }: SortableEvent): void {
    const tab = store.byId(item.dataset.tabId ?? '')
    const originGroup = tab && store.groupById(store.groupByTabId(tab.id))
    if (originGroup) store.mutations.setDraggingInfo({ tab, originGroup })
    window.addEventListener('keydown', cancelOnEscape, { capture: true })
  }

  /** What is dragged is forgotten before the drag ends, and so goes back to its place. */
  function cancelOnEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    store.clearDraggingInfo()
    document.dispatchEvent(new PointerEvent('pointercancel'))
  }

  function end(event: SortableEvent): void {
    window.removeEventListener('keydown', cancelOnEscape, { capture: true })
    const dragged = store.draggingInfo
    store.clearDraggingInfo()
    putBack(event)
    if (!dragged || dropTab(dragged.tab, dragged.originGroup)) return

    const destination = store.groupById(event.to.dataset.groupId)
    const index = event.newDraggableIndex
    const stays = event.from === event.to && index === event.oldDraggableIndex
    if (destination && index !== undefined && !stays) move(dragged.tab, dragged.originGroup, destination, index)
  }

  function move(tab: Tab, source: TabGroup, destination: TabGroup, index: number): void {
    store.move({ tab, source, destination, index })
    if (source.id === destination.id) return
    services.tabs.addMoveTabToHistory(tab, source, destination, index)
    void services.tabs.recalculateAllTabs()
  }

  onMounted(() => {
    if (!strip.value) return
    sortable = Sortable.create(strip.value, {
      group: 'tabs',
      draggable: '.tab',
      filter: '.close',
      preventOnFilter: false,
      animation: 120,
      // The browser's own dragging would show a picture that does not change, and send no events to what lies under the
      // pointer.
      forceFallback: true,
      fallbackOnBody: true,
      fallbackTolerance: LONGEST_SLIP + 1,
      onStart: start,
      onEnd: end,
    })
  })
  onBeforeUnmount(() => {
    window.removeEventListener('keydown', cancelOnEscape, { capture: true })
    sortable?.destroy()
  })
}
