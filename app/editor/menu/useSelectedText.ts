import type { EditorEvents } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { shallowRef, watch, type ShallowRef } from 'vue'
import { useServices } from '@/services'
import type { EditorController } from '../EditorController'
import { anchorAt } from '../suggestions/anchorAt'
import { SUBMENU } from './useSubmenus'

const AFTER_RELEASE = 100

/** Marks a transaction whose selection only shows what was found. Nobody has asked for the menu yet. */
export const SELECTED_BY_SEARCH = 'selectedBySearch'

/** Where the selected text is, for as long as a person works on it: in the page, in the menu or in one of its lists. */
export function useSelectedText(controller: () => EditorController, menu: Readonly<ShallowRef<HTMLElement | null>>) {
  const { dropdown } = useServices()
  const selected = shallowRef<ReturnType<typeof anchorAt> | null>(null)
  /** The selection is still being made. */
  const mousedown = shallowRef(false)
  let isFound = false
  const hasSubmenu = () => dropdown.dropdownList.some(({ name }) => name === SUBMENU)

  function update(): void {
    const { editor } = controller()
    if (editor.isDestroyed) return
    const { view } = editor
    const { selection } = view.state
    const isText = selection instanceof TextSelection && !selection.empty && !isFound
    const isMenuInUse = Boolean(menu.value && (hasSubmenu() || menu.value.contains(document.activeElement)))
    const isShown = isText && (view.hasFocus() || isMenuInUse) && controller().shouldShowBubbleMenu()
    selected.value = isShown ? anchorAt(view, selection.from, selection.to) : null
  }

  /** Between two elements the focus is nowhere for a moment. */
  const updateSoon = () => void setTimeout(update)
  function handleChange({ transaction }: EditorEvents['transaction']): void {
    if (transaction.selectionSet || transaction.docChanged) isFound = Boolean(transaction.getMeta(SELECTED_BY_SEARCH))
    if (transaction.getMeta('blur') === undefined) update()
  }

  function handlePress(): void {
    mousedown.value = true
    const release = () => setTimeout(() => (mousedown.value = false), AFTER_RELEASE)
    for (const name of ['mouseup', 'dragend']) window.addEventListener(name, release, { once: true, capture: true })
  }

  /** In lists and tables Tab has other work; there, as in other programs, Alt+F10 leads into the menu. */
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
