import { NodeSelection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { nextTick, onMounted, ref, watch } from 'vue'
import { caretBetweenBlocks } from '../../blocks/GapCursorFocus'
import type { EmbedProps } from '../EmbedProps'

export const placeholder = '\\frac{1}{1+x}'

type Side = 'start' | 'end'
type Field = HTMLInputElement | HTMLTextAreaElement

/** Opens and closes the field for the source of a formula, and moves the caret in and out of it. */
export function useFormulaSource(props: EmbedProps, field: { focus(): void; mayOpen?: boolean }) {
  const { editor } = props
  /** Also keeps `close` from running twice: closing by a key is followed by a blur. */
  const open = ref(false)
  const value = ref('')
  let sourceAtOpening = ''

  const expression = () => String(props.node.attrs.expression)
  const isEmpty = () => value.value.trim() === ''

  async function edit(): Promise<void> {
    if (open.value || !editor.isEditable || field.mayOpen === false) return
    value.value = sourceAtOpening = expression()
    open.value = true
    await nextTick()
    field.focus()
  }

  /** Writes each change into the page, because the window may be closed while the field is open. */
  function change(text: string): void {
    value.value = text
    if (!isEmpty()) props.updateAttributes({ expression: text.trim() === sourceAtOpening ? sourceAtOpening : text })
  }

  function close(changePage: (transaction: Transaction, position: number) => void, takesFocus: boolean): void {
    if (!open.value) return
    open.value = false
    const position = editor.isDestroyed ? undefined : props.getPos()
    if (position === undefined) return
    const { tr } = editor.state
    changePage(tr, position)
    editor.view.dispatch(tr)
    if (takesFocus) editor.view.focus()
  }

  /** Puts the caret beside the formula, unless the person has already put it elsewhere in the page. */
  function placeCaret(transaction: Transaction, position: number, side: Side, takesFocus: boolean): void {
    if (!takesFocus && !(transaction.selection instanceof NodeSelection)) return
    const $position = transaction.doc.resolve(position)
    const direction = side === 'start' ? -1 : 1
    transaction.setSelection(
      props.node.isInline ? new TextSelection($position) : caretBetweenBlocks($position, direction),
    )
  }

  function removeKatex(takesFocus = true): void {
    close((transaction, position) => {
      placeCaret(transaction.delete(position, position + 1), position, 'end', takesFocus)
    }, takesFocus)
  }

  function handleBlur(side: Side = 'end', takesFocus = true): void {
    if (isEmpty()) return removeKatex(takesFocus)
    close(
      (transaction, position) => placeCaret(transaction, side === 'start' ? position : position + 1, side, takesFocus),
      takesFocus,
    )
  }

  /** Closes the field when the person clicks elsewhere. When they switch to another window, it stays open. */
  function onFieldBlur({ target }: FocusEvent): void {
    // Waits, because the browser also reports a blur while the engine is removing the field.
    queueMicrotask(() => document.activeElement === target || handleBlur('end', false))
  }

  /** Runs the entry for the key. If it returns false, the field handles the key itself. */
  function handleKeys(event: KeyboardEvent, own: Record<string, (field: Field) => unknown>): void {
    if (event.isComposing || (event.shiftKey && event.key.startsWith('Arrow'))) return
    if (event.key.startsWith('Arrow')) event.stopPropagation()
    if ((event.ctrlKey || event.metaKey) && /^[yz]$/i.test(event.key)) return undo(event)
    const keys: typeof own = {
      ArrowLeft: ({ selectionStart }) => selectionStart === 0 && handleBlur('start'),
      ArrowRight: ({ selectionEnd }) => selectionEnd === value.value.length && handleBlur(),
      Backspace: () => value.value === '' && removeKatex(),
      Escape: () => handleBlur(),
      ...own,
    }
    const act = keys[event.key]
    if (!act || act(event.target as Field) === false) return
    event.preventDefault()
    event.stopPropagation()
  }

  /**
   * Undo in the field undoes changes of the page, since every letter is written there. The undo steps of the field
   * itself would get mixed up with them.
   */
  function undo(event: KeyboardEvent): void {
    event.preventDefault()
    event.stopPropagation()
    // An empty source is not written to the page, so the first undo only restores the field.
    if (value.value !== expression() && isEmpty()) value.value = expression()
    else if (event.shiftKey || event.key === 'y') editor.commands.redo()
    else editor.commands.undo()
  }

  /** Closes the field, unless it is empty. */
  function finish(): void {
    if (!isEmpty()) handleBlur()
  }

  // Opens the field when the formula gets selected. Not without the focus: in a page that begins with a formula, that
  // is selected from the start, also while somebody writes the title.
  watch(
    () => props.selected,
    selected => selected && editor.state.selection instanceof NodeSelection && editor.view.hasFocus() && void edit(),
  )
  watch(expression, stored => {
    const isFromElsewhere = stored.trim() !== value.value.trim()
    if (open.value && isFromElsewhere) value.value = sourceAtOpening = stored
  })
  onMounted(async () => {
    if (props.node.attrs.new !== true) return
    // The editor is still applying the change that inserted the node.
    await nextTick()
    // If the insertion is undone and redone, the field must not open again: the next Ctrl+Y is for the page.
    props.updateAttributes({ new: null }, { addToHistory: false })
    await edit()
  })

  return { open, value, edit, change, finish, handleBlur, handleKeys, onFieldBlur }
}
