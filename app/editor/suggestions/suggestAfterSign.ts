import type { Range } from '@tiptap/core'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { wordBefore } from '../wordBefore'
import { anchorAt, anchorBehind } from './anchorAt'
import { isTyping } from './isTyping'
import type { Suggestion } from './Suggestion'
import type { SuggestionPopup } from './SuggestionPopup'

interface TypedWord extends Range {
  /** The letters behind the sign. */
  query: string
}

interface SignOptions {
  name: string
  /** The sign with which the word begins, such as "#". */
  sign: string
  popup: SuggestionPopup
  items(word: TypedWord): Suggestion[]
  /** Whether the word is whole as it stands. Then the keys belong to the text until an arrow goes into the list. */
  isWhole?: (word: TypedWord) => boolean
  /** Whether the list may open at the caret. In code it never does. */
  isAllowed?: (state: EditorState) => boolean
  choosingKeys: string[]
  /** Places the list below the caret instead of below the sign. */
  followsCaret?: boolean
  /**
   * Whether the list opens again at the next letter after Escape. Otherwise it stays closed for the rest of the word.
   */
  returnsAfterEscape?: boolean
}

/**
 * Opens a list while somebody types a word that begins with a sign: "/ta" offers the command "Task", "#" the labels.
 * Moving the caret into such a word does not open it.
 */
export function suggestAfterSign(options: SignOptions): Plugin<boolean> {
  const { popup } = options
  let open: TypedWord | null = null
  let dismissedAt: number | null = null
  let lastKey = ''

  function close(): void {
    if (open) popup.hide()
    open = null
  }

  function update(view: EditorView, before: EditorState): void {
    const { state } = view
    if (state.doc === before.doc && state.selection.eq(before.selection)) return
    // The text at the caret can also change without the person, for example when a linked page gets another name.
    const word = view.hasFocus() ? findTypedWord(state, options) : null
    if (word?.from !== dismissedAt) dismissedAt = null
    if (!word || dismissedAt !== null || !plugin.getState(state) || lastKey === 'Delete') return close()
    if (open?.from === word.from && open.query === word.query) return
    open = word
    const anchor = options.followsCaret ? anchorBehind(view, word.to) : anchorAt(view, word.from)
    popup.show(anchor, options.items(word), { awaitsArrows: options.isWhole?.(word) })
  }

  function handleKeyDown(_view: EditorView, event: KeyboardEvent): boolean {
    lastKey = event.key
    if (!open || event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return false
    if (event.key === 'Escape') {
      dismissedAt = options.returnsAfterEscape ? null : open.from
      close()
      return true
    }
    const chosen = options.choosingKeys.includes(event.key) ? popup.selected : undefined
    chosen?.choose()
    return chosen !== undefined || popup.move(event)
  }

  /** The state is whether the caret came to its place by typing. */
  const plugin: Plugin<boolean> = new Plugin({
    key: new PluginKey(options.name),
    state: {
      init: () => false,
      apply: (transaction, wasTyped) => isTyping(transaction) || (wasTyped && !transaction.selectionSet),
    },
    view: () => ({ update, destroy: close }),
    props: { handleKeyDown, handleDOMEvents: { blur: close } },
  })
  return plugin
}

function findTypedWord(state: EditorState, { sign, isAllowed }: SignOptions): TypedWord | null {
  const { empty, $from } = state.selection
  const text = $from.nodeBefore?.text
  if (!empty || !text?.includes(sign) || $from.parent.type.spec.code) return null

  const word = wordBefore($from)
  const isCode = $from.nodeBefore!.marks.some(({ type }) => type.spec.code)
  if (!word.startsWith(sign) || isCode || isAllowed?.(state) === false) return null
  return { from: $from.pos - word.length, to: $from.pos, query: word.slice(sign.length) }
}
