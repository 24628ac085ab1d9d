import type { Editor, Range } from '@tiptap/core'
import { Fragment, type Node, type NodeRange } from '@tiptap/pm/model'
import { Selection, type Transaction } from '@tiptap/pm/state'

export type ListName = 'bulletList' | 'orderedList'
type Lines = Pick<NodeRange, 'parent' | 'start' | 'end' | '$from' | 'depth'> & { blocks: readonly Node[] }

/**
 * Makes one bullet list of the selected lines. A block that cannot be in a list, such as a table, stays and splits the
 * list.
 */
export function convertToList({ state: { tr }, view }: Editor): void {
  const lines = selectedLines(tr.selection)
  if (!lines) return
  const { to } = makeList(tr, lines, 'bulletList')
  view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(to), -1)))
}

/** The selected lines, without empty ones at the end. Every page ends with one, which Ctrl+A selects too. */
export function selectedLines({ $from, $to }: Selection): Lines | null {
  const range = $from.blockRange($to, ({ type }) => !/^(?:listItem|table|tableRow)$/.test(type.name))
  if (!range) return null
  const { parent, start, startIndex, endIndex, depth } = range
  const blocks = parent.children.slice(startIndex, endIndex)
  while (blocks.length > 1 && blocks.at(-1)!.isTextblock && blocks.at(-1)!.content.size === 0) blocks.pop()
  return { parent, start, end: start + Fragment.from(blocks).size, $from, depth, blocks }
}

/** Replaces the lines by a list and returns its range. */
export function makeList(transaction: Transaction, lines: Lines, name: ListName): Range {
  const { from, to, before, converted, behind } = placeOf(lines, Fragment.from(listsOf(lines.blocks, name)))
  transaction.replaceWith(from, to, before.append(converted).append(behind))
  const start = from + before.size
  return { from: start, to: start + converted.size }
}

function listsOf(selected: readonly Node[], name: ListName): Node[] {
  const { bulletList, orderedList, listItem, paragraph, [name]: list } = selected[0]!.type.schema.nodes
  const plain = (line: Node) => paragraph!.create(null, line.content)
  const blocks: Node[] = []
  function addItems(...items: Node[]): void {
    const open = blocks.at(-1)?.type === list ? blocks.pop()!.children : []
    blocks.push(list!.create(null, [...open, ...items]))
  }

  for (const block of selected) {
    if (block.type === listItem) addItems(block.copy(block.content.replaceChild(0, plain(block.firstChild!))))
    else if (block.type === bulletList || block.type === orderedList) addItems(...block.children)
    else if (block.isTextblock && !block.type.spec.code) addItems(listItem!.create(null, plain(block)))
    else blocks.push(block)
  }
  return blocks
}

/** Where the new list goes. Lines of a bullet list stay in it, a numbered list is split around them. */
function placeOf({ parent, start, end, $from, depth }: Lines, blocks: Fragment) {
  const same = { from: start, to: end, before: Fragment.empty, behind: Fragment.empty }
  if (parent.type.name === 'bulletList') return { ...same, converted: blocks.firstChild!.content }
  if (parent.type.name !== 'orderedList') return { ...same, converted: blocks }

  const part = (items: Fragment) => Fragment.from(items.size > 0 ? parent.copy(items) : null)
  return {
    from: $from.before(depth),
    to: $from.after(depth),
    before: part(parent.content.cut(0, start - $from.start(depth))),
    converted: blocks,
    behind: part(parent.content.cut(end - $from.start(depth))),
  }
}
