import { watch } from 'vue'
import { useServices } from '@/services'
import { useNativeShell } from '../shell/useNativeShell'

/** While something lies above the screen, going back closes the topmost of it. */
export function useBackButton(): void {
  const { dropdown, modalStack, pane } = useServices()
  const { shell } = useNativeShell()

  function closeTop(): void {
    const modal = modalStack.list().at(-1)
    if (dropdown.dropdownList.length > 0) dropdown.hideAll()
    else void (modal ? modalStack.close(modal) : pane.hide())
  }

  watch(
    () => pane.components.length > 0 || dropdown.dropdownList.length > 0 || modalStack.isOpen(),
    (isCovered, _before, onCleanup) => isCovered && onCleanup(shell.onBackButton(closeTop)),
  )
}
