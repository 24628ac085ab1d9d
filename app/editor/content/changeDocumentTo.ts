import type { Fragment, Node, ResolvedPos } from '@tiptap/pm/model'
import { Slice } from '@tiptap/pm/model'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import { StepMap } from '@tiptap/pm/transform'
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
    return isLineReplaced ? findWords(transaction, position) : transaction.mapping.map(position.pos, -1)
  })
  transaction.setSelection(TextSelection.between(transaction.doc.resolve(anchor!), transaction.doc.resolve(head!)))
}

/** The place behind the same letter, also where its line was broken, joined with another or moved. */
function findWords({ before, doc }: Transaction, { parent, parentOffset, pos }: ResolvedPos): number {
  const changes = diffLists(tokensOf(before), tokensOf(doc))
  const ranges = changes.flatMap(({ from, to, newFrom, newTo }) => [from, to - from, newTo - newFrom])
  const place = new StepMap(ranges).mapResult(pos, parentOffset ? -1 : 1)
  if (!place.deleted || !parent.content.size) return place.pos

  const moved: number[] = []
  doc.descendants((node, position) => {
    if (node.isTextblock && node.content.eq(parent.content)) moved.push(position + 1 + parentOffset)
  })
  return minBy(moved, position => Math.abs(position - place.pos)) ?? place.pos
}

/** What stands at each position: a letter, or where a node begins or ends. */
function tokensOf(doc: Node): string[] {
  const tokens = new Array<string>(doc.content.size).fill('')
  doc.descendants((node, position) => {
    if (!node.isText) tokens[position] = node.type.name
    else for (let index = 0; index < node.nodeSize; index++) tokens[position + index] = node.text![index]!
  })
  return tokens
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
