import type { Editor } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { isInList } from './insertBesideList'

/**
 * Joins the line at the caret with the list item that ends right before the position. False if something else is there:
 * an image between the two must not be deleted.
 */
export function joinLineBefore(editor: Editor, position: number): boolean {
  const { doc, selection } = editor.state
  const before = Selection.findFrom(doc.resolve(position), -1)
  return isListLine(before) && joinLines(editor, before.from, selection.from)
}

/**
 * Backspace at the start of a paragraph below a list joins the text with the last line of the list. Not for code, which
 * would lose its line breaks.
 */
export function joinListAbove(editor: Editor): boolean {
  const { empty, $from } = editor.state.selection
  const isAtStart = empty && $from.depth === 1 && $from.parentOffset === 0 && $from.index(0) > 0
  return isAtStart && !$from.parent.type.spec.code && joinLineBefore(editor, $from.before())
}

/**
 * Joins the list item that begins right after the line at the caret with that line, or the paragraph below a list with
 * its last line.
 */
export function joinLineAfter(editor: Editor): boolean {
  const { doc, selection } = editor.state
  const after = Selection.findFrom(doc.resolve(selection.$from.after()), 1)
  if (!after || isQuoteBetween(selection.$from, after.$from)) return false
  const isBelowList = isInList(selection.$from) && after.$from.depth === 1 && !after.$from.parent.type.spec.code
  return (isBelowList || isListLine(after)) && joinLines(editor, selection.from, after.from)
}

/** Whether a quote begins or ends between the two places. By Delete, no line goes into it or leaves it. */
export function isQuoteBetween($first: ResolvedPos, $second: ResolvedPos): boolean {
  const shared = $first.sharedDepth($second.pos)
  return [$first, $second].some($place => {
    for (let depth = shared + 1; depth <= $place.depth; depth++) {
      if ($place.node(depth).type.name === 'blockquote') return true
    }
    return false
  })
}

function isListLine(selection: Selection | null): selection is TextSelection {
  return selection instanceof TextSelection && selection.$from.node(-1)?.type.name === 'listItem'
}

function joinLines(editor: Editor, from: number, to: number): boolean {
  const { tr } = editor.state
  const $to = tr.doc.resolve(to)
  const isFirstBelow = isInList($to) && $to.index(-2) === 0 && $to.sharedDepth(from) < $to.depth - 2
  tr.delete(from, to)
  if (isFirstBelow && $to.node(-1).childCount > 1) {
    // The engine leaves an empty item for the lists that were nested in this one.
    const left = Selection.findFrom(tr.doc.resolve(tr.selection.$from.after()), 1)
    removeFirstItem(tr, left!.$from)
  } else joinListsAround(tr)
  editor.view.dispatch(tr.scrollIntoView())
  return true
}

/**
 * Removes the first item of a list when its text joins the line above the list. Lists that are nested in the item take
 * its place. The engine would leave an empty item for them, and join nothing if other items follow.
 */
export function removeFirstItem(transaction: Transaction, $item: ResolvedPos): void {
  const [list, item] = [$item.node(-2), $item.node(-1)]
  const start = $item.before(-2)
  const nested = item.content.cut(item.firstChild!.nodeSize)
  const others = list.content.cut(item.nodeSize)
  const rest = others.size > 0 ? nested.addToEnd(list.copy(others)) : nested
  transaction.replaceWith(start, start + list.nodeSize, rest)
  if (others.size > 0 && nested.lastChild?.type === list.type) transaction.join(start + nested.size)
}

/** Nested lists of the removed item are kept, below the item that got its text. */
function joinListsAround(transaction: Transaction): void {
  const { $from } = transaction.selection
  for (let depth = $from.depth - 1; depth > 0; depth--) {
    const end = $from.after(depth)
    const next = transaction.doc.resolve(end).nodeAfter
    const isList = $from.node(depth).firstChild?.type.name === 'listItem'
    if (isList && next?.type === $from.node(depth).type) transaction.join(end)
  }
}
