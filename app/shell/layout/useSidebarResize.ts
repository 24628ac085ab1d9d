import { computed, onBeforeUnmount, shallowRef } from 'vue'
import { rafThrottle } from '@/shared/timing'
import { useMiscStore } from '@/store'

export const MIN_WIDTH = 180
export const MAX_WIDTH = 480
const KEY_STEP = 16

/** The width of the sidebar, dragged at its edge. */
export function useSidebarResize() {
  const misc = useMiscStore()
  const runInFrame = rafThrottle(requestAnimationFrame)
  const resizingSidebar = shallowRef(false)
  const resizingSidebarWidth = shallowRef(misc.sidebarWidth)
  let release = () => {}

  const sidebarWidth = computed(() => (resizingSidebar.value ? resizingSidebarWidth.value : misc.sidebarWidth))

  function startResize(press: PointerEvent): void {
    if (press.button !== 0) return
    press.preventDefault()
    const startWidth = misc.sidebarWidth
    resizingSidebarWidth.value = startWidth
    resizingSidebar.value = true

    const widthAt = ({ clientX }: PointerEvent) => bounded(startWidth + clientX - press.clientX)
    const follow = (event: PointerEvent) => runInFrame(() => (resizingSidebarWidth.value = widthAt(event)))
    const finish = (event: PointerEvent) => {
      misc.setSidebarWidth(widthAt(event))
      release()
    }
    release = () => {
      resizingSidebar.value = false
      window.removeEventListener('pointermove', follow)
      window.removeEventListener('pointerup', finish)
      window.removeEventListener('pointercancel', release)
    }
    window.addEventListener('pointermove', follow)
    window.addEventListener('pointerup', finish)
    window.addEventListener('pointercancel', release)
  }

  function resizeByKey(direction: 1 | -1): void {
    misc.setSidebarWidth(bounded(misc.sidebarWidth + direction * KEY_STEP))
  }

  onBeforeUnmount(() => release())

  return { resizingSidebar, sidebarWidth, startResize, resizeByKey }
}

function bounded(width: number): number {
  return Math.min(Math.max(width, MIN_WIDTH), MAX_WIDTH)
}
