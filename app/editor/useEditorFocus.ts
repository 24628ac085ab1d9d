import { nextTick, onBeforeUnmount, onMounted, watch, type Ref, type ShallowRef } from 'vue'
import { useServices } from '@/services'
import { isTextField, pressesFocusedControl } from '@/shell/shortcuts/focusedControl'
import { useRootStore } from '@/store'
import type { EditorController } from './EditorController'

/** The editor has the focus while its tab is in use, and gets it back from menus and dialogs. */
export function useEditorFocus(controller: ShallowRef<EditorController | null>, isActive: Ref<boolean>): void {
  const { contextMenu, modalStack, shortcutsManager, utils } = useServices()
  const root = useRootStore()

  function focusAgain(otherwise: 'start' | 'end'): void {
    controller.value?.utils.focusEditor(controller.value.lastFocusPosition || otherwise)
  }

  watch(isActive, async active => {
    await nextTick()
    const editor = controller.value?.editor
    if (active && !root.userForcedBlur && editor?.isEditable && !editor.view.hasFocus()) focusAgain('end')
  })

  /** Whoever opened it from elsewhere wants to go on there. */
  let hadFocus = false
  watch(
    () => contextMenu.contextMenu !== null || modalStack.isOpen(),
    isCovered => {
      if (isCovered) {
        hadFocus = controller.value?.focus.isInUse ?? false
        if (hadFocus && !utils.isMobile) controller.value?.focus.blurEditor()
      } else if (hadFocus && !root.userForcedBlur) focusAgain('start')
    },
  )

  function mayTakeKeys(): boolean {
    const { 'review-panel': reviewPanel, dropdown } = shortcutsManager.currentNamespaces
    const isBusyElsewhere = modalStack.isOpen() || root.editorFocused || reviewPanel || dropdown
    return isActive.value && !isBusyElsewhere && (controller.value?.editor.isEditable ?? false)
  }

  /** Enter goes on writing, from wherever nothing else has a use for it. */
  function handleKeyDown(event: KeyboardEvent): void {
    const hasModifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey
    if (event.key !== 'Enter' || hasModifier || event.isComposing || event.defaultPrevented) return
    if (isTextField(event.target) || pressesFocusedControl(event) || !mayTakeKeys()) return
    event.preventDefault()
    focusAgain('start')
  }

  onMounted(() => document.addEventListener('keydown', handleKeyDown))
  onBeforeUnmount(() => document.removeEventListener('keydown', handleKeyDown))
}
