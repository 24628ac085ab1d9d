import { Extension } from '@tiptap/core'
import { history } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import type { EditorState, PluginKey, Transaction } from '@tiptap/pm/state'
import { dropPoint, Mapping } from '@tiptap/pm/transform'

const FROM_ELSEWHERE = 'isFromElsewhere'
export const historyKey = history().spec.key as PluginKey

/**
 * How lines begin that came whole from elsewhere. Undo and redo bring back the same objects, and a line in which the
 * person writes gets another one.
 */
const others = new WeakSet<Node>()

/**
 * Marks a change that was not made in this editor, but by another program, on another device or in another part of the
 * window. Undo passes over it.
 */
export function comesFromElsewhere(transaction: Transaction): Transaction {
  return transaction.setMeta('addToHistory', false).setMeta(FROM_ELSEWHERE, true)
}

export const OthersLines = Extension.create({
  name: 'othersLines',
  onTransaction({ editor, transaction, appendedTransactions }) {
    const restored = keepOthersLines([transaction, ...appendedTransactions], editor.state)
    if (restored) editor.view.dispatch(restored)
  },
})

/**
 * Undoing several lines removes all that stands between them. A line that others wrote there is put back. That is no
 * part of the undone step, since the history would then look for all earlier changes in wrong places.
 */
export function keepOthersLines(transactions: readonly Transaction[], state: EditorState): Transaction | null {
  const [first] = transactions as [Transaction]
  const step = first.getMeta(historyKey) as { redo: boolean } | undefined
  if (first.getMeta(FROM_ELSEWHERE)) {
    // What counts as undone or redone was written here.
    if (!step) noteLines(first)
    return null
  }
  if (step?.redo !== false) return null

  const { tr } = state
  const left = new Set(linesIn(tr.doc).map(({ line }) => line.firstChild))
  const lost = linesIn(first.before).filter(
    ({ line: { firstChild } }) => others.has(firstChild!) && !left.has(firstChild),
  )
  const mapping = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps))
  for (const { position } of lost.toReversed()) {
    let $line = first.before.resolve(position)
    // A task comes back with its list.
    while ($line.depth > 0 && $line.parent.childCount === 1) $line = first.before.resolve($line.before())
    const line = first.before.slice($line.pos, $line.pos + $line.nodeAfter!.nodeSize)
    const removed = mapping.map(position, -1)
    const place = dropPoint(tr.doc, removed, line) ?? removed
    tr.replaceRange(place, place, line)
  }
  return tr.docChanged ? comesFromElsewhere(tr) : null
}

function noteLines({ doc, mapping }: Transaction): void {
  mapping.maps.forEach((map, at) => {
    const later = mapping.slice(at + 1)
    map.forEach((_from, _to, from, to) => {
      for (const { line } of linesIn(doc, later.map(from, -1), later.map(to, 1))) others.add(line.firstChild!)
    })
  })
}

/** Those with words that lie in the range as a whole. */
function linesIn(doc: Node, from = 0, to = doc.content.size): { line: Node; position: number }[] {
  const lines: { line: Node; position: number }[] = []
  doc.nodesBetween(from, to, (line, position) => {
    const isWhole = position >= from && position + line.nodeSize <= to
    if (isWhole && line.isTextblock && line.childCount) lines.push({ line, position })
    return !line.isTextblock
  })
  return lines
}
