import { clamp } from 'lodash-es'
import { computed, shallowRef } from 'vue'
import { useMiscStore } from '@/store'

export const MIN_WIDTH = 180
export const MAX_WIDTH = 480

/** The width of the sidebar, dragged at its edge. */
export function useSidebarResize() {
  const misc = useMiscStore()
  /** By how many pixels the edge has been dragged, while the pointer has it. */
  const dragged = shallowRef<number | null>(null)
  const resizingSidebar = computed(() => dragged.value !== null)
  const widthAfter = (distance: number) => clamp(misc.sidebarWidth + distance, MIN_WIDTH, MAX_WIDTH)
  const sidebarWidth = computed(() => widthAfter(dragged.value ?? 0))
  const resizeBy = (distance: number): void => misc.setSidebarWidth(widthAfter(distance))

  return { dragged, resizingSidebar, sidebarWidth, resizeBy }
}
