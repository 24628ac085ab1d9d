import { onBeforeUnmount, onMounted } from 'vue'
import { useServices } from '@/services'
import { useHasKeys } from '@/ui/layers/useLayer'
import type { ChoiceEvent } from '../rows/openSearchRow'

interface ListActions {
  move(step: 1 | -1): void
  enter(event?: ChoiceEvent): unknown
}

/** The keys of a view of the search dialog, for when the focus is not in its field. */
export function useSearchShortcuts(actions: ListActions): void {
  const { shortcutsManager } = useServices()
  const { SEARCH_NEXT, SEARCH_PREVIOUS, SEARCH_OPEN_RESULT, SEARCH_OPEN_RESULT_NEW_TAB } =
    shortcutsManager.availableShortcuts
  const hasKeys = useHasKeys()

  onMounted(() => {
    shortcutsManager.registerShortcut(SEARCH_NEXT, () => hasKeys() && actions.move(1))
    shortcutsManager.registerShortcut(SEARCH_PREVIOUS, () => hasKeys() && actions.move(-1))
    shortcutsManager.registerShortcut(
      [SEARCH_OPEN_RESULT, SEARCH_OPEN_RESULT_NEW_TAB],
      event => hasKeys() && actions.enter(event instanceof KeyboardEvent ? event : undefined),
    )
  })
  onBeforeUnmount(() =>
    shortcutsManager.removeShortcut(SEARCH_NEXT, SEARCH_PREVIOUS, SEARCH_OPEN_RESULT, SEARCH_OPEN_RESULT_NEW_TAB),
  )
}
