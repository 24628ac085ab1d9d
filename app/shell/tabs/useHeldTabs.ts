import { onBeforeUnmount, onMounted, shallowRef, watch, type Ref } from 'vue'
import type { Tab } from '@/shared/records'

/** Pixels between two tabs. */
const GAP = 2

/**
 * After a tab was closed by pointer, the next one comes to it with its cross: the others keep their width, and the strip is
 * not scrolled, until the pointer or finger is elsewhere, or a tab is added.
 */
export function useHeldTabs(strip: Ref<HTMLElement | null>, tabs: Ref<Tab[]>) {
  /** The width of each tab and of all that can be scrolled, in pixels. `next` is the tab that comes to the closed one. */
  const held = shallowRef<{ tab: number; strip: number; next?: string }>()
  const release = () => (held.value = undefined)

  function hold(closing: Tab): void {
    const { width } = strip.value!.querySelector('.tab')!.getBoundingClientRect()
    const place = tabs.value.indexOf(closing)
    const isLast = place === tabs.value.length - 1
    held.value = {
      // Those before the last one share its room.
      tab: isLast ? width + (width + GAP) / place : width,
      strip: strip.value!.scrollWidth,
      next: tabs.value[isLast ? place - 1 : place + 1]?.id,
    }
  }

  /** Not "mouseleave": when tabs move under a finger, it comes for a mouse that lies elsewhere. */
  function followPointer({ target }: PointerEvent): void {
    if (!strip.value?.contains(target as Node)) release()
  }

  watch(
    () => tabs.value.length,
    (count, before) => count > before && release(),
  )
  onMounted(() => window.addEventListener('pointerover', followPointer))
  onBeforeUnmount(() => window.removeEventListener('pointerover', followPointer))
  return { held, hold }
}
