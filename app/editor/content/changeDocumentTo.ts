import type { Fragment, Node, ResolvedPos } from '@tiptap/pm/model'
import { Slice } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { minBy } from 'lodash-es'
import { diffLists } from '@/shared/diffLists'

/**
 * Turns the document into another version by changing only what differs. So the caret stays in its word, and blocks
 * that did not change, such as a large diagram, are not drawn again.
 *
 * Example: "Call Ana" becomes "Call Anna" while the caret is behind "Call". One letter is inserted, the caret stays.
 */
export function changeDocumentTo(transaction: Transaction, target: Node): void {
  const { selection } = transaction
  try {
    changeChildren(transaction, transaction.doc, target, 0)
  } catch {
    // A single step can lead to a form that the schema forbids, although the result would be valid. Then the whole text
    // is replaced below.
  }
  if (!transaction.doc.eq(target)) transaction.replaceWith(0, transaction.doc.content.size, target.content)

  // Text that others insert exactly at the caret goes behind it, so that the person goes on writing before it.
  if (!(selection instanceof TextSelection)) return
  const [anchor, head] = [selection.$anchor, selection.$head].map(position => {
    const isLineReplaced = transaction.mapping.mapResult(position.start()).deletedAcross
    return (isLineReplaced ? findWords(transaction, position) : null) ?? transaction.mapping.map(position.pos, -1)
  })
  transaction.setSelection(TextSelection.between(transaction.doc.resolve(anchor!), transaction.doc.resolve(head!)))
}

/** The same place in a line that was moved, or that was broken or joined with another. Of several the nearest. */
function findWords({ doc, mapping }: Transaction, { parent, parentOffset, pos }: ResolvedPos): number | null {
  const [from, to] = [mapping.map(pos, -1), mapping.map(pos, 1)]
  const words = wordsOf(parent)
  const found: number[] = []
  doc.descendants((node, position) => {
    const line = node.isTextblock ? wordsOf(node) : ''
    const isInstead = position >= from && position < to
    const start = line && (isInstead || line === words) ? findStart(words, line) : null
    const offset = parentOffset + (start ?? 0)
    if (start !== null && offset >= 0 && offset <= line.length) found.push(position + 1 + offset)
  })
  return minBy(found, position => Math.abs(position - from)) ?? null
}

/** Where the words begin in a line that has all of them, or only their beginning or end. In the last case before the line. */
function findStart(words: string, line: string): number | null {
  if (line.includes(words)) return line.indexOf(words)
  if (words.startsWith(line)) return 0
  return words.endsWith(line) ? line.length - words.length : null
}

/** As many letters as the line has positions. */
function wordsOf(line: Node): string {
  return line.textBetween(0, line.content.size, undefined, '\ufffc')
}

/** Goes from the last change to the first, since a change moves everything behind it. */
function changeChildren(transaction: Transaction, before: Node, after: Node, start: number): void {
  const offsets = offsetsOf(before.content, start)
  for (const { from, to, replacement } of findChanges(before.content, after.content).reverse()) {
    const isVersionOfSameNodes = to - from === replacement.length
    if (isVersionOfSameNodes) {
      for (let index = to - 1; index >= from; index--) {
        changeNode(transaction, before.child(index), replacement[index - from]!, offsets[index]!)
      }
    } else {
      transaction.replaceWith(offsets[from]!, offsets[to]!, replacement)
    }
  }
}

function changeNode(transaction: Transaction, before: Node, after: Node, position: number): void {
  if (before.eq(after)) return
  const isSameText = before.isTextblock && after.isTextblock && before.content.eq(after.content)
  if (!isSameText && (before.type !== after.type || before.isLeaf)) {
    transaction.replaceWith(position, position + before.nodeSize, after)
    return
  }
  if (before.isTextblock) changeText(transaction, before, after, position + 1)
  else changeChildren(transaction, before, after, position + 1)
  if (!before.hasMarkup(after.type, after.attrs)) transaction.setNodeMarkup(position, after.type, after.attrs)
}

function changeText(transaction: Transaction, before: Node, after: Node, start: number): void {
  const from = before.content.findDiffStart(after.content)
  const end = before.content.findDiffEnd(after.content)
  if (from === null || end === null) return

  // From "aa" to "aaa", the search from the start ends behind the second letter and the one from the end before the
  // first. Without this the stretch would have a negative length.
  const overlap = Math.max(0, from - Math.min(end.a, end.b))
  const slice = new Slice(after.content.cut(from, end.b + overlap), 0, 0)
  transaction.replace(start + from, start + end.a + overlap, slice)
}

interface Change {
  /** The replaced children: from this index up to, but without, `to`. */
  from: number
  to: number
  replacement: Node[]
}

function findChanges(before: Fragment, after: Fragment): Change[] {
  const shorter = Math.min(before.childCount, after.childCount)
  let first = 0
  while (first < shorter && before.child(first).eq(after.child(first))) first++
  let last = 0
  while (
    last < shorter - first &&
    before.child(before.childCount - 1 - last).eq(after.child(after.childCount - 1 - last))
  ) {
    last++
  }

  const middle = (fragment: Fragment) => fragment.content.slice(first, fragment.childCount - last)
  const [old, next] = [middle(before), middle(after)]
  return diffLists(old.map(textOf), next.map(textOf)).map(({ from, to, newFrom, newTo }) => ({
    from: first + from,
    to: first + to,
    replacement: next.slice(newFrom, newTo),
  }))
}

function textOf(node: Node): string {
  return JSON.stringify(node.toJSON())
}

function offsetsOf(fragment: Fragment, start: number): number[] {
  const offsets = [start]
  fragment.forEach(node => offsets.push(offsets.at(-1)! + node.nodeSize))
  return offsets
}
