import { computed, onBeforeUnmount, onMounted, shallowRef, type ComputedRef } from 'vue'

/** These stand before the title, which would jump if they came later than it. */
const essential = ['status', 'icon']

/**
 * What the rows tell of their pages. A list that is opened shows the names at once, and the smaller facts from the
 * next frame on, so that neither has to wait for both.
 */
export function useShownProperties(selected: () => readonly string[]): ComputedRef<ReadonlySet<string>> {
  const isPainted = shallowRef(false)
  let frame = 0
  onMounted(() => {
    frame = requestAnimationFrame(() => (frame = requestAnimationFrame(() => (isPainted.value = true))))
  })
  onBeforeUnmount(() => cancelAnimationFrame(frame))

  return computed(
    () => new Set(isPainted.value ? selected() : selected().filter(property => essential.includes(property))),
  )
}
