import { nextTick, onBeforeUnmount, onMounted, watch, type Ref, type ShallowRef } from 'vue'
import { useServices } from '@/services'
import { pressesFocusedControl } from '@/shell/shortcuts/focusedControl'
import { isWriting } from '@/ui/focus/fields'
import { isTextLeft, joinTexts } from '@/ui/focus/writing'
import type { EditorController } from './EditorController'

/** The editor has the focus while its tab is in use, and gets it back from menus and dialogs. */
export function useEditorFocus(controller: ShallowRef<EditorController | null>, isActive: Ref<boolean>): void {
  const { contextMenu, modalStack, shortcutsManager, utils } = useServices()
  const isEditable = () => controller.value?.editor.isEditable ?? false
  const lastPlace = (otherwise: 'start' | 'end') => controller.value?.lastFocusPosition || otherwise

  onBeforeUnmount(
    joinTexts({
      element: () => controller.value?.editor.view.dom,
      isShown: () => isActive.value,
      isEditable,
      focus: () => controller.value?.utils.focusNow(lastPlace('start')),
    }),
  )

  /** The caret goes with the tab that is worked in. */
  watch(isActive, async active => {
    await nextTick()
    if (!active) controller.value?.focus.blurEditor()
    else if (!isTextLeft.value && isEditable()) controller.value?.utils.offerFocus(lastPlace('end'))
  })

  /** Whoever opened it from elsewhere wants to go on there. */
  let hadFocus = false
  watch(
    () => contextMenu.contextMenu !== null || modalStack.isOpen(),
    isCovered => {
      if (isCovered) {
        hadFocus = controller.value?.focus.isInUse ?? false
        if (hadFocus && !utils.isMobile) controller.value?.focus.blurEditor()
      } else if (hadFocus && !isTextLeft.value) controller.value?.utils.offerFocus(lastPlace('start'))
    },
  )

  function mayTakeKeys(): boolean {
    const { 'review-panel': reviewPanel, dropdown } = shortcutsManager.currentNamespaces
    return isActive.value && isEditable() && !modalStack.isOpen() && !reviewPanel && !dropdown
  }

  /** Enter goes on writing, from wherever nothing else has a use for it. */
  function handleKeyDown(event: KeyboardEvent): void {
    const hasModifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey
    if (event.key !== 'Enter' || hasModifier || event.isComposing || event.defaultPrevented) return
    if (isWriting() || pressesFocusedControl(event) || !mayTakeKeys()) return
    event.preventDefault()
    controller.value?.utils.focusEditor(lastPlace('start'))
  }

  onMounted(() => document.addEventListener('keydown', handleKeyDown))
  onBeforeUnmount(() => document.removeEventListener('keydown', handleKeyDown))
}
