import type { LocationQueryRaw } from 'vue-router'
import { useServices } from '@/services'
import { makeOne } from '@/ui/focus/makeOne'

/**
 * Opens screens and goes back. Each screen has its depth in its address (`level`), and gives a greater one to the
 * screens that it opens.
 */
export function useMobileNavigation() {
  const { pane, router, utils } = useServices()

  const deeper = (steps = 1): number => (Number(router.currentRoute.value.query.level) || 0) + steps

  async function open(path: string, query: LocationQueryRaw = {}): Promise<void> {
    const level = deeper()
    await pane.hideAll()
    await router.push({ path: `/mobile/${path}`, query: { level, ...query } })
  }

  /** Begins a page. The query tells the screen more about it, such as its folder. */
  const openNewPage = (query?: LocationQueryRaw): Promise<void> => makeOne(() => open('documents/new', query))

  /** Goes to the screen before. There is none if a link has opened this one, and then the sidebar comes. */
  async function back(): Promise<void> {
    await utils.mobile.closeKeyboard()
    const { back: before, current } = router.options.history.state
    // The first screen can stand in the history twice, because the phone's own way back was taken over.
    if (before && before !== current) router.back()
    else await router.replace('/mobile/sidebar?level=0')
  }

  return { deeper, open, openNewPage, back }
}
