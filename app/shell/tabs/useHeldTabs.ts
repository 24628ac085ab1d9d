import { shallowRef, watch, type Ref } from 'vue'
import type { Tab } from '@/shared/records'

/** Pixels between two tabs. */
const GAP = 2

/**
 * After a tab was closed by pointer, the next one comes to it with its cross: the others keep their width, and the strip is
 * not scrolled, until the pointer leaves it or a tab is added.
 */
export function useHeldTabs(strip: Ref<HTMLElement | null>, tabs: Ref<Tab[]>) {
  /** The width of each tab and of all that can be scrolled, in pixels. */
  const held = shallowRef<{ tab: number; strip: number }>()
  const release = () => (held.value = undefined)

  function hold(closing: Tab): void {
    const { width } = strip.value!.querySelector('.tab')!.getBoundingClientRect()
    const place = tabs.value.indexOf(closing)
    const isLast = place === tabs.value.length - 1
    // Those before the last one share its room.
    held.value = { tab: isLast ? width + (width + GAP) / place : width, strip: strip.value!.scrollWidth }
  }

  watch(
    () => tabs.value.length,
    (count, before) => count > before && release(),
  )
  return { held, hold, release }
}
