import { inject, nextTick, onBeforeUnmount, onMounted, watch, type Ref, type ShallowRef } from 'vue'
import { useServices } from '@/services'
import { pressesFocusedControl } from '@/shell/shortcuts/focusedControl'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { isNameless, pageOfTab } from '@/shell/tabs/tabTitle'
import { isWriting } from '@/ui/focus/fields'
import { isTextLeft, mayTakeFocus, registerText } from '@/ui/focus/writing'
import type { EditorController } from './EditorController'

/**
 * When the editor of a tab takes or gives up the focus:
 *
 * - A tab that becomes active gets the caret where it was, or in the title that is still missing. One that is left loses
 *   it.
 * - When a menu or dialog closes that was opened while writing, the caret returns, and the page stays where it is.
 * - Enter puts the caret into the text, if no other field or button has the focus.
 *
 * In the first two cases nothing happens if the person left the text by Escape (`isTextLeft`) or writes in another
 * field by now (`mayTakeFocus`).
 */
export function useEditorFocus(controller: ShallowRef<EditorController | null>, isActive: Ref<boolean>): void {
  const { contextMenu, events, modalStack, shortcutsManager, utils } = useServices()
  const tabId = inject(TabInjectionKeys.TAB_ID, null)
  const isEditable = () => controller.value?.editor.isEditable ?? false
  const lastPosition = (otherwise: 'start' | 'end') => controller.value?.lastFocusPosition || otherwise

  /** Puts the caret where it was, or into the title of a page that has none yet and was not written in. */
  function enter(otherwise: 'start' | 'end'): void {
    const { context, lastFocusPosition, utils } = controller.value!
    const page = pageOfTab(context.documentId ?? '')
    if (page && isNameless(page) && !lastFocusPosition) events.emit(`focus-title-${tabId}`, 'end')
    else utils.focusNow(lastPosition(otherwise))
  }

  onBeforeUnmount(
    registerText({
      element: () => controller.value?.editor.view.dom,
      isShown: () => isActive.value,
      isEditable,
      focus: () => enter('start'),
      goOn: () => controller.value?.editor.view.focus(),
    }),
  )

  watch(isActive, async active => {
    await nextTick()
    if (!active) controller.value?.focus.blurEditor()
    else if (!isTextLeft.value && isEditable() && mayTakeFocus(controller.value!.editor.view.dom)) enter('end')
  })

  /** Whether the editor had the focus when the menu or dialog opened. If not, the focus returns to where it was. */
  let hadFocus = false
  watch(
    () => contextMenu.contextMenu !== null || modalStack.isOpen(),
    isCovered => {
      if (isCovered) {
        hadFocus = controller.value?.focus.isInUse ?? false
        if (hadFocus && !utils.isMobile) controller.value?.focus.blurEditor()
      } else if (hadFocus && !isTextLeft.value) controller.value?.utils.offerFocus(lastPosition('start'))
    },
  )

  function mayTakeKeys(): boolean {
    const { 'review-panel': reviewPanel, dropdown } = shortcutsManager.currentNamespaces
    return isActive.value && isEditable() && !modalStack.isOpen() && !reviewPanel && !dropdown
  }

  function handleKeyDown(event: KeyboardEvent): void {
    const hasModifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey
    if (event.key !== 'Enter' || hasModifier || event.isComposing || event.defaultPrevented) return
    if (isWriting() || pressesFocusedControl(event) || !mayTakeKeys()) return
    event.preventDefault()
    controller.value?.utils.focusEditor(lastPosition('start'))
  }

  onMounted(() => document.addEventListener('keydown', handleKeyDown))
  onBeforeUnmount(() => document.removeEventListener('keydown', handleKeyDown))
}
