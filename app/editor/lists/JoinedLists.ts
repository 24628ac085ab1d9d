import { combineTransactionSteps, Extension, getChangedRanges, type Range } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import type { Transform } from '@tiptap/pm/transform'
import { isList } from '@/shared/pageHtml'
import { causeOf } from '../causeOf'
import { isPasted } from '../paste/pasting'

/** Set on a transaction whose new lists must not be joined with those beside them. */
export const MAKES_OWN_LIST = 'makesOwnList'

/** The first items of lists that were given their number by `countOn`. In other lists it can be a date. */
const countedOn = new WeakSet<Node>()

/**
 * Joins two lists when they come to touch while somebody writes, for example after the line between them was deleted.
 * The gap between two lists looks like an empty line, but could not be removed. Where a numbered list is parted, its
 * numbers go on.
 */
export const JoinedLists = Extension.create({
  name: 'joinedLists',
  addProseMirrorPlugins: () => [new Plugin({ key: new PluginKey('joinedLists'), appendTransaction: joinLists })],
})

function joinLists(transactions: readonly Transaction[], before: EditorState, { tr }: EditorState): Transaction | null {
  if (!transactions.some(({ docChanged }) => docChanged) || !transactions.every(isWriting)) return null
  const change = combineTransactionSteps(before.doc, [...transactions])
  const ranges = getChangedRanges(change)
  const edges = new Set(ranges.flatMap(({ newRange }) => [newRange.from, newRange.to]))
  for (const edge of [...edges].sort((a, b) => b - a)) {
    const { nodeBefore, nodeAfter } = tr.doc.resolve(edge)
    if (nodeBefore && isList(nodeBefore.type) && nodeBefore.type === nodeAfter?.type) tr.join(edge)
  }
  // What is pasted has numbers of its own.
  if (!transactions.some(transaction => isPasted(causeOf(transaction)))) {
    for (const { oldRange } of ranges) countOn(tr, change, oldRange)
  }
  for (const { newRange } of ranges) beginAnew(tr, newRange)
  return tr.docChanged ? tr : null
}

/** Where lines left a numbered list, those below them count on from those above. The engine would begin anew. */
function countOn(transaction: Transaction, change: Transform, { from, to }: Range): void {
  const placeNow = (position: number, side: number) =>
    transaction.doc.resolve(transaction.mapping.map(change.mapping.map(position, side), side))
  change.before.nodesBetween(from, to, ({ type, nodeSize }, at) => {
    if (type.name !== 'orderedList') return
    const [$start, $end] = [placeNow(at, 1), placeNow(at + nodeSize, -1)]
    const [upper, lower] = [$start.nodeAfter, $end.nodeBefore]
    const isParted = $start.sameParent($end) && $end.index() > $start.index() + 1
    if (!isParted || upper?.type !== type || lower?.type !== type) return
    setNumber(transaction, $end.pos - lower.nodeSize, Number(upper.attrs.start) + upper.childCount)
    countedOn.add(lower.firstChild!)
  })
}

/** Below a heading they begin anew, also once the line between them becomes one. */
function beginAnew(transaction: Transaction, { from, to }: Range): void {
  const { doc, mapping } = transaction
  doc.nodesBetween(mapping.map(from, -1), mapping.map(to), ({ type, nodeSize }, at) => {
    const below = type.name === 'heading' && doc.resolve(at + nodeSize).nodeAfter
    if (below && countedOn.has(below.firstChild!)) setNumber(transaction, at + nodeSize, 1)
  })
}

function setNumber(transaction: Transaction, list: number, start: number): void {
  if (transaction.doc.nodeAt(list)!.attrs.start !== start) transaction.setNodeAttribute(list, 'start', start)
}

/**
 * Whether the change was made by the person just now: not undone, not made elsewhere, and not marked by
 * `MAKES_OWN_LIST`.
 */
export function isWriting(transaction: Transaction): boolean {
  if (causeOf(transaction).getMeta(MAKES_OWN_LIST)) return false
  return !isHistoryTransaction(transaction) && transaction.getMeta('addToHistory') !== false
}
