import type { EditorEvents } from '@tiptap/core'
import { AllSelection, TextSelection } from '@tiptap/pm/state'
import { shallowRef, watch, type ShallowRef } from 'vue'
import { useServices } from '@/services'
import type { EditorController } from '../EditorController'
import { anchorAt } from '../suggestions/anchorAt'
import { SUBMENU } from './useSubmenus'

const AFTER_RELEASE = 100

/**
 * The position of the selected text, for the formatting menu. Null if no text is selected, or if the focus is neither
 * in the page nor in the menu or one of its lists.
 */
export function useSelectedText(controller: () => EditorController, menu: Readonly<ShallowRef<HTMLElement | null>>) {
  const { dropdown } = useServices()
  const selected = shallowRef<ReturnType<typeof anchorAt> | null>(null)
  /** The pointer is pressed: the selection may still change. */
  const mousedown = shallowRef(false)
  const hasSubmenu = () => dropdown.dropdownList.some(({ name }) => name === SUBMENU)

  function update(): void {
    const { editor } = controller()
    if (editor.isDestroyed) return
    const { view } = editor
    const { selection } = view.state
    const isText = !selection.empty && (selection instanceof TextSelection || selection instanceof AllSelection)
    const isMenuInUse = Boolean(menu.value && (hasSubmenu() || menu.value.contains(document.activeElement)))
    const isShown = isText && (view.hasFocus() || isMenuInUse) && controller().shouldShowBubbleMenu()
    selected.value = isShown ? anchorAt(view, selection.from, selection.to) : null
  }

  /** Waits, because the focus is nowhere for a moment when it moves between two elements. */
  const updateSoon = () => void setTimeout(update)
  function handleChange({ transaction }: EditorEvents['transaction']): void {
    if (transaction.getMeta('blur') === undefined) update()
  }

  function handlePress(): void {
    mousedown.value = true
    const release = () => setTimeout(() => (mousedown.value = false), AFTER_RELEASE)
    for (const name of ['mouseup', 'dragend']) window.addEventListener(name, release, { once: true, capture: true })
  }

  /**
   * Tab moves the focus into the menu. In lists and tables Tab has another meaning, so Alt+F10 does it everywhere, as
   * in other programs.
   */
  function handleKey(event: KeyboardEvent): void {
    if (!menu.value || event.shiftKey || event.ctrlKey) return
    const { editor } = controller()
    const isFreeTab = event.key === 'Tab' && !event.altKey && !editor.isActive('listItem') && !editor.isActive('table')
    const isAsked = event.key === 'F10' && event.altKey
    if (!isFreeTab && !isAsked) return
    event.preventDefault()
    event.stopPropagation()
    menu.value.querySelector<HTMLElement>('button:enabled, input')?.focus({ focusVisible: true })
  }

  watch(hasSubmenu, updateSoon)
  watch(
    controller,
    ({ editor }, _before, onCleanup) => {
      const listening = new AbortController()
      const options = { signal: listening.signal, capture: true }
      editor.on('transaction', handleChange)
      editor.view.dom.addEventListener('mousedown', handlePress, options)
      editor.view.dom.addEventListener('keydown', handleKey, options)
      document.addEventListener('focusout', updateSoon, options)
      update()
      onCleanup(() => {
        editor.off('transaction', handleChange)
        listening.abort()
      })
    },
    { immediate: true },
  )

  return { selected, mousedown }
}
