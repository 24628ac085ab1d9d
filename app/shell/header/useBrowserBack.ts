import { onBeforeUnmount, watch } from 'vue'
import { useServices } from '@/services'
import { useTabsStore } from '@/store'

/**
 * The browser's own way back takes the steps of our arrow. For that an entry of its history lies on top of the
 * application's: going back takes it away, and it is put there again while there are steps.
 */
export function useBrowserBack(): void {
  const { tabs } = useServices()
  const store = useTabsStore()
  let isOnTop = false

  function putOnTop(): void {
    if (isOnTop || !store.historyCanMoveBackward) return
    history.pushState(history.state, '')
    isOnTop = true
  }

  function stepBack(): void {
    isOnTop = false
    putOnTop()
    void tabs.historyBackward()
  }

  watch(() => store.historyCanMoveBackward, putOnTop, { immediate: true })
  window.addEventListener('popstate', stepBack)
  onBeforeUnmount(() => window.removeEventListener('popstate', stepBack))
}
