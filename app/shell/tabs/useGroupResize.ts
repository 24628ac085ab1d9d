import { computed, onBeforeUnmount, shallowRef, type Ref } from 'vue'
import { useServices } from '@/services'
import type { TabGroup } from '@/shared/records'
import { rafThrottle } from '@/shared/timing'
import { MIN_TAB_WIDTH } from './TabsService'

interface Pair {
  left: TabGroup
  right: TabGroup
}

/** Moves the border between two groups: what one of them gets, the other gives. */
export function useGroupResize(area: Ref<HTMLElement | null>, groups: Ref<readonly TabGroup[]>) {
  const { tabs } = useServices()
  const runInFrame = rafThrottle(requestAnimationFrame)
  const liveWidths = shallowRef<Record<string, number>>({})
  const isResizing = shallowRef(false)
  let release = () => {}

  const widthOf = (group: TabGroup) => liveWidths.value[group.id] ?? group.width
  const total = computed(() => groups.value.reduce((sum, group) => sum + group.width, 0))

  /** In percent: shares that came to less than one would leave a part of the area empty. */
  const shareOf = (group: TabGroup) => (widthOf(group) / total.value) * 100

  /** Where a border stands in the area. */
  function percentBefore(position: number): number {
    const before = groups.value.slice(0, position).reduce((sum, group) => sum + widthOf(group), 0)
    return Math.round((before / total.value) * 100)
  }

  function pairAt(position: number): Pair | null {
    const left = groups.value[position - 1]
    const right = groups.value[position]
    return left && right ? { left, right } : null
  }

  function widthsAfter({ left, right }: Pair, pixels: number): Record<string, number> {
    const areaWidth = area.value?.clientWidth || 1
    const share = left.width + right.width
    const smallest = Math.min((MIN_TAB_WIDTH / areaWidth) * total.value, share / 2)
    const wanted = left.width + (pixels / areaWidth) * total.value
    const leftWidth = Math.min(Math.max(wanted, smallest), share - smallest)
    return { [left.id]: leftWidth, [right.id]: share - leftWidth }
  }

  function store(widths: Record<string, number>): void {
    for (const [groupId, width] of Object.entries(widths)) tabs.setTabGroupWidth(groupId, width)
  }

  function startResize(position: number, press: PointerEvent): void {
    const pair = pairAt(position)
    if (!pair || press.button !== 0) return
    press.preventDefault()
    isResizing.value = true

    const follow = ({ clientX }: PointerEvent) =>
      runInFrame(() => isResizing.value && (liveWidths.value = widthsAfter(pair, clientX - press.clientX)))
    const finish = ({ clientX }: PointerEvent) => {
      release()
      store(widthsAfter(pair, clientX - press.clientX))
    }
    release = () => {
      isResizing.value = false
      liveWidths.value = {}
      window.removeEventListener('pointermove', follow)
      window.removeEventListener('pointerup', finish)
      window.removeEventListener('pointercancel', release)
    }
    window.addEventListener('pointermove', follow)
    window.addEventListener('pointerup', finish)
    window.addEventListener('pointercancel', release)
  }

  function resizeBy(position: number, pixels: number): void {
    const pair = pairAt(position)
    if (pair) store(widthsAfter(pair, pixels))
  }

  onBeforeUnmount(() => release())

  return { isResizing, shareOf, percentBefore, startResize, resizeBy }
}
