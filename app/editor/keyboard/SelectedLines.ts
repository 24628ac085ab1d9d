import { Extension, type Editor } from '@tiptap/core'
import { Fragment, type Node, type ResolvedPos } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, TextSelection, type EditorState, type Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { placeBeforeBlocks } from '../blocks/WholeTables'
import { changeDocumentTo } from '../content/changeDocumentTo'
import { writeBelow } from '../embeds/SelectedEmbeds'
import { isInList } from '../lists/insertBesideList'
import { isWriting } from '../lists/JoinedLists'
import { removeFirstItem } from '../lists/joinLines'
import { pressKey } from './PlainKeys'

/** What happens when a selection of several lines is deleted, or replaced by Enter or a letter. */
export const SelectedLines = Extension.create({
  name: 'selectedLines',
  // Whoever waits for certain letters or keys is asked first.
  priority: 2,
  addKeyboardShortcuts() {
    return { Enter: () => breakWholeLines(this.editor) }
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('selectedLines'),
      props: { handleTextInput: stayBehindText, handleDOMEvents: { compositionstart: typeBlank } },
      appendTransaction(transactions, before, after) {
        if (!hasLines(before.selection) || !transactions.every(isWriting)) return null
        return (
          leaveCode(before, after) ??
          leaveEmptyLine(transactions, before, after) ??
          leaveNoEmptyItems(transactions, before, after) ??
          stayWhereItBegan(transactions, before, after)
        )
      },
    }),
  ],
})

/**
 * Shift+ArrowDown selects up to the start of the next line. Deleting that removes whole lines, after which the engine
 * finds no line to break, and Enter would do nothing.
 */
function breakWholeLines({ commands, state: { selection }, view }: Editor): boolean {
  if (!hasLines(selection) || selection.$from.parentOffset > 0) return false
  return commands.deleteSelection() && pressKey(view, 'Enter')
}

/**
 * The caret stays behind the typed letter. Where the last line cannot be joined with the first, such as a text with a
 * link and code, the engine would put it into the last one, and the next letter would go there.
 */
function stayBehindText(
  { dispatch, state: { selection } }: EditorView,
  from: number,
  _to: number,
  text: string,
  type: () => Transaction,
): boolean {
  if (!hasLines(selection)) return false
  const typed = type()
  const end = from + text.length
  if (typed.selection.from <= end || typed.doc.textBetween(from, end) !== text) return false
  dispatch(typed.setSelection(TextSelection.create(typed.doc, end)))
  return true
}

/**
 * A composed word replaces selected lines, or goes below a selected picture, as a letter does. The browser would begin it
 * in a new empty line, where it can lose its place and write the first letter twice. So it replaces a blank.
 */
function typeBlank(view: EditorView): void {
  const { domObserver } = view as unknown as { domObserver: { flush(): void } }
  // The engine may not have read yet what the last key has selected.
  domObserver.flush()
  const { $from, $to, empty, from, to, ranges } = view.state.selection
  const isInLine = $from.parent.inlineContent && $from.sameParent($to)
  // Of several cells the word replaces only the last.
  if (empty || isInLine || ranges.length > 1) return
  const type = () => view.state.tr.insertText(' ')
  if (!writeBelow(view, ' ') && !stayBehindText(view, from, to, ' ', type)) view.dispatch(type())
  const { doc, selection, tr } = view.state
  view.dispatch(tr.setSelection(TextSelection.create(doc, selection.from - 1, selection.from)))
}

/**
 * Deleting the last lines of code up to the start of the line below leaves that line where it is. The engine would join
 * it with the code.
 */
function leaveCode({ doc, selection }: EditorState, { doc: docAfter, tr }: EditorState): Transaction | null {
  const { $from, $to, from, to } = selection
  const isLineStart = $from.parent.type.spec.code && doc.textBetween($from.start(), from).endsWith('\n')
  const below = placeBeforeBlocks($to, $from.sharedDepth(to) + 1).pos
  if (!isLineStart || below === to) return null
  const { length } = doc.textBetween(from, to)
  if (docAfter.textContent.length !== doc.textContent.length - length) return null

  changeDocumentTo(tr, doc)
  tr.delete($from.after(), below).delete(from - 1, $from.end())
  return tr.setSelection(TextSelection.create(tr.doc, to - doc.content.size + tr.doc.content.size))
}

/**
 * Deleting all lines of a list or quote leaves an empty one, as everywhere else. The engine removes the list itself and
 * puts the caret into the text below, with which the next words, or the cut lines, would be joined.
 */
function leaveEmptyLine(
  transactions: readonly Transaction[],
  { doc, selection }: EditorState,
  { selection: caret, tr }: EditorState,
): Transaction | null {
  const step = findDeletion(transactions)
  if (!step || caret.$from.parent.content.size === 0) return null
  const { $from, $to } = selection
  if (step.from >= $from.pos || $to.parentOffset < $to.parent.content.size) return null

  let line = $from.parent.type.create()
  for (let depth = $from.depth - 1; depth > doc.resolve(step.from).depth; depth--) {
    line = $from.node(depth).copy(Fragment.from(line))
  }
  tr.insert(step.from, line)
  return tr.setSelection(Selection.near(tr.doc.resolve(step.from), 1))
}

/**
 * When a selection ends in a list, the rest of its last line joins the line where the selection began, or takes its
 * place. For each item around the last line the engine leaves an empty one, to hold what is nested there.
 */
function leaveNoEmptyItems(
  transactions: readonly Transaction[],
  { doc: docBefore, selection }: EditorState,
  { selection: caret, tr }: EditorState,
): Transaction | null {
  const { $from, $to } = selection
  const isReplaced = caret.empty && transactions.some(({ docChanged }) => docChanged)
  if (!isReplaced || !isInList($to) || caret.$from.depth === 0) return null
  const known = new Set<Node>()
  docBefore.descendants(node => void (node.isTextblock && known.add(node)))
  const isLeft = ($line: ResolvedPos) => $line.parent.content.size === 0 && !known.has($line.parent)

  if ($from.parentOffset === 0 && caret.$from.parentOffset === 0) moveIntoEmptyItem(tr, isLeft)
  for (;;) {
    const end = tr.selection.$from.after()
    const $line = Selection.findFrom(tr.doc.resolve(end), 1, true)?.$from
    const isFirstBelow = $line && isInList($line) && $line.before(-2) === end
    if (!isFirstBelow || !isLeft($line)) return tr.docChanged ? tr : null
    removeFirstItem(tr, $line)
  }
}

/** Moves the line at the caret into the outermost of the empty items that were left around it. */
function moveIntoEmptyItem(transaction: Transaction, isLeft: ($line: ResolvedPos) => boolean): void {
  const { $from } = transaction.selection
  let outermost: number | null = null
  for (let depth = $from.depth - 1; $from.node(depth - 2)?.type.name === 'listItem'; depth -= 2) {
    const start = $from.start(depth - 2)
    const isFirst = $from.index(depth - 1) === 0 && $from.index(depth - 2) === 1
    if (!isFirst || !isLeft(transaction.doc.resolve(start + 1))) break
    outermost = start
  }
  if (outermost === null) return
  removeFirstItem(transaction, $from)
  transaction.replaceWith(outermost, outermost + 2, $from.parent)
  transaction.setSelection(TextSelection.create(transaction.doc, outermost + 1 + $from.parentOffset))
}

/**
 * When a selection is deleted that ends in another kind of block, such as code, the engine would put the caret there, and
 * the next words too.
 */
function stayWhereItBegan(
  transactions: readonly Transaction[],
  { selection }: EditorState,
  { doc, selection: caret, tr }: EditorState,
): Transaction | null {
  if (!findDeletion(transactions) || selection.$from.parentOffset === 0 || !caret.empty) return null
  const $start = doc.resolve(selection.from)
  return caret.from > $start.pos && $start.parent.isTextblock ? tr.setSelection(TextSelection.near($start)) : null
}

/** The only step of the transactions, if it removes something and puts nothing in its place. */
function findDeletion(transactions: readonly Transaction[]): ReplaceStep | null {
  const [step, ...others] = transactions.flatMap(({ steps }) => steps)
  return step instanceof ReplaceStep && others.length === 0 && step.slice.size === 0 ? step : null
}

function hasLines(selection: Selection): boolean {
  return selection instanceof TextSelection && !selection.$from.sameParent(selection.$to)
}
