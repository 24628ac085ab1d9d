import { NodeSelection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { nextTick, onMounted, ref, watch } from 'vue'
import { caretBetweenBlocks } from '../../blocks/GapCursorFocus'
import type { EmbedProps } from '../EmbedProps'

export const placeholder = '\\frac{1}{1+x}'

type Side = 'start' | 'end'
type Field = HTMLInputElement | HTMLTextAreaElement

/** The field in which the source of a formula is written: when it opens, and the ways out of it. */
export function useFormulaSource(props: EmbedProps, field: { focus(): void; mayOpen?: boolean }) {
  const { editor } = props
  /** Also guards the way out: the blur that follows a key finds the field closed. */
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

  /** Into the page with every key: the window may be closed with the field still open. */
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

  /** Whoever went on elsewhere in the page has the caret there. */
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

  /** The focus stays where the person put it. Going to another window leaves the field as it is. */
  function onFieldBlur({ target }: FocusEvent): void {
    // Not at once: the browser also says this in the middle of a change that takes the field away.
    queueMicrotask(() => document.activeElement === target || handleBlur('end', false))
  }

  /** Runs what the table has for the key. An entry that returns false leaves the key to the field. */
  function handleKeys(event: KeyboardEvent, own: Record<string, (field: Field) => unknown>): void {
    const isComposing = event.isComposing && !props.context.services.utils.isMobile
    if (isComposing || (event.shiftKey && event.key.startsWith('Arrow'))) return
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

  /** Every letter is a step of the page. Steps of the field's own would come between them. */
  function undo(event: KeyboardEvent): void {
    event.preventDefault()
    event.stopPropagation()
    // The page has not been told that the field is empty.
    if (value.value !== expression() && isEmpty()) value.value = expression()
    else if (event.shiftKey || event.key === 'y') editor.commands.redo()
    else editor.commands.undo()
  }

  /** An empty field stays open. */
  function finish(): void {
    if (!isEmpty()) handleBlur()
  }

  // A page that begins with a formula has it selected from the start, also while its title is written.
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
    // The editor is still busy with the change that brought the node.
    await nextTick()
    // Undone and made again, it must not take the keys: the next ones are for redoing its source.
    props.updateAttributes({ new: null }, { addToHistory: false })
    await edit()
  })

  return { open, value, edit, change, finish, handleBlur, handleKeys, onFieldBlur }
}
