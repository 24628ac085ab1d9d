import { computed, shallowReactive, watch } from 'vue'
import { useServices } from '@/services'
import { stoodStillKey } from '@/shared/constants/standstill'

/**
 * Pages that the window has opened by itself, after it had stood still last time. Each is shown only when the person
 * asks for it.
 */
const heldPages = shallowReactive(new Set<string>())
let opensByItself: boolean | undefined

/** A page that held up the window last time must not do so again at every start. */
export function useHeldPage(pageId: () => string) {
  const { appStorage } = useServices()
  opensByItself ??= appStorage.get(stoodStillKey) === true
  if (opensByItself) {
    for (const event of ['pointerdown', 'keydown']) {
      window.addEventListener(event, () => (opensByItself = false), { once: true, capture: true })
    }
  }
  watch(pageId, id => opensByItself && id && heldPages.add(id), { immediate: true })

  return {
    isHeld: computed(() => heldPages.has(pageId())),
    release: () => heldPages.delete(pageId()),
  }
}
