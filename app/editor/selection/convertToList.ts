import type { Editor } from '@tiptap/core'
import { Fragment, type Node, type NodeRange } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'

/** The selected lines become those of one plain list. What no list can hold, such as a table, stays and parts it. */
export function convertToList({ state: { selection, tr }, view }: Editor): void {
  const range = selection.$from.blockRange(
    selection.$to,
    ({ type }) => !/^(?:listItem|table|tableRow)$/.test(type.name),
  )
  if (!range) return

  const blocks = Fragment.from(listsOf(range.parent.children.slice(range.startIndex, range.endIndex)))
  const { from, to, before, converted, behind } = placeOf(range, blocks)
  tr.replaceWith(from, to, before.append(converted).append(behind))
  view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(from + before.size + converted.size), -1)))
}

function listsOf(selected: Node[]): Node[] {
  const { bulletList, orderedList, listItem, paragraph } = selected[0]!.type.schema.nodes
  const plain = (line: Node) => paragraph!.create(null, line.content)
  const blocks: Node[] = []
  function addItems(...items: Node[]): void {
    const open = blocks.at(-1)?.type === bulletList ? blocks.pop()!.children : []
    blocks.push(bulletList!.create(null, [...open, ...items]))
  }

  for (const block of selected) {
    if (block.type === listItem) addItems(block.copy(block.content.replaceChild(0, plain(block.firstChild!))))
    else if (block.type === bulletList || block.type === orderedList) addItems(...block.children)
    else if (block.isTextblock && !block.type.spec.code) addItems(listItem!.create(null, plain(block)))
    else blocks.push(block)
  }
  return blocks
}

/** Lines of a plain list stay in it; a numbered one is parted around them. */
function placeOf({ parent, start, end, $from, depth }: NodeRange, blocks: Fragment) {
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
