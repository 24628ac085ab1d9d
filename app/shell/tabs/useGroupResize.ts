import { computed, shallowRef, type Ref } from 'vue'
import { useServices } from '@/services'
import type { TabGroup } from '@/shared/records'
import { MIN_TAB_WIDTH } from './TabsService'

interface DraggedEdge {
  /** The position of the group to the right of the edge. */
  position: number
  /** In pixels. */
  distance: number
}

/** Moves the border between two groups: what one of them gets, the other gives. */
export function useGroupResize(area: Ref<HTMLElement | null>, groups: Ref<readonly TabGroup[]>) {
  const { tabs } = useServices()
  const dragged = shallowRef<DraggedEdge | null>(null)

  const liveWidths = computed<Record<string, number>>(() => (dragged.value ? widthsAfter(dragged.value) : {}))
  const widthOf = (group: TabGroup) => liveWidths.value[group.id] ?? group.width
  const total = computed(() => groups.value.reduce((sum, group) => sum + group.width, 0))

  /** In percent, since shares whose sum is below one would leave a part of the area empty. */
  const shareOf = (group: TabGroup) => (widthOf(group) / total.value) * 100

  /** Where a border stands in the area. */
  function percentBefore(position: number): number {
    const before = groups.value.slice(0, position).reduce((sum, group) => sum + widthOf(group), 0)
    return Math.round((before / total.value) * 100)
  }

  function widthsAfter({ position, distance }: DraggedEdge): Record<string, number> {
    const [left, right] = groups.value.slice(position - 1, position + 1)
    if (!left || !right) return {}
    const areaWidth = area.value?.clientWidth || 1
    const share = left.width + right.width
    const smallest = Math.min((MIN_TAB_WIDTH / areaWidth) * total.value, share / 2)
    const wanted = left.width + (distance / areaWidth) * total.value
    const leftWidth = Math.min(Math.max(wanted, smallest), share - smallest)
    return { [left.id]: leftWidth, [right.id]: share - leftWidth }
  }

  function resizeBy(position: number, distance: number): void {
    const widths = widthsAfter({ position, distance })
    for (const [groupId, width] of Object.entries(widths)) tabs.setTabGroupWidth(groupId, width)
  }

  return { dragged, shareOf, percentBefore, resizeBy }
}
