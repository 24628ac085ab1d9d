import type { Editor } from '@tiptap/core'
import { Fragment, type Node, type NodeType, type ResolvedPos } from '@tiptap/pm/model'
import { NodeSelection, TextSelection, type Selection } from '@tiptap/pm/state'
import { isList } from '@/shared/pageHtml'

type Direction = 'up' | 'down'

/** What is moved: one or more blocks, or items of a list. */
interface MovedBlocks {
  from: number
  to: number
  depth: number
  nodes: Fragment
  /** Where the first of the nodes begins. If a whole list moves, that is inside the list. */
  start: number
  /** The list from which the items come, or null. */
  list: Node | null
}

interface Block {
  from: number
  to: number
  type: NodeType
  depth: number
}

const containers = ['listItem', 'bulletList', 'orderedList', 'blockquote']
/** How many blocks below are looked at. The next place down is always among them. */
const FURTHEST_BLOCK = 11

/** Moves the block at the caret up or down by one place, in one undo step. False if there is no block. */
export function moveBlock(editor: Editor, direction: Direction): boolean {
  const { doc, selection, tr } = editor.state
  const moved = movedBlocks(doc, selection)
  if (!moved) return false

  const room = roomOf(doc, moved)
  const blocks = listBlocks(doc, moved).filter(({ from, to }) => from >= room.from && to <= room.to)
  const target = direction === 'up' ? findPlaceAbove(doc, blocks, moved) : findPlaceBelow(doc, blocks, moved)
  if (target === null) return true

  const needsList = moved.list !== null && !isList(doc.resolve(target).parent.type)
  const content = needsList ? Fragment.from(moved.list!.copy(moved.nodes)) : moved.nodes
  if (direction === 'up') tr.delete(moved.from, moved.to).insert(target, content)
  else tr.insert(target, content).delete(moved.from, moved.to)

  const landed = direction === 'up' ? target : tr.mapping.slice(1).map(target)
  const shift = landed + (needsList ? 1 : 0) - moved.start
  editor.view.dispatch(tr.setSelection(shiftSelection(tr.doc, selection, shift)).scrollIntoView())
  return true
}

/** Limits the move: a block in the cell of a table stays in that cell, and cells themselves do not move. */
function roomOf(doc: Node, { from, to, depth }: MovedBlocks): { from: number; to: number } {
  const $from = doc.resolve(from)
  for (let level = depth; level > 0; level--) {
    const role = $from.node(level).type.spec.tableRole as string | undefined
    if (role) return role.endsWith('cell') ? { from: $from.start(level), to: $from.end(level) } : { from, to }
  }
  return { from: 0, to: doc.content.size }
}

function shiftSelection(doc: Node, selection: Selection, shift: number): Selection {
  if (selection instanceof NodeSelection) return NodeSelection.create(doc, selection.from + shift)
  return TextSelection.between(doc.resolve(selection.anchor + shift), doc.resolve(selection.head + shift))
}

function movedBlocks(doc: Node, selection: Selection): MovedBlocks | null {
  const { $from, $to, from, to } = selection
  if (selection instanceof NodeSelection && selection.node.isBlock && !containers.includes($from.parent.type.name)) {
    return withItems(doc, { from, to, depth: $from.depth })
  }
  const range = $from.blockRange($to)
  if (!range) return null

  let place = { from: range.start, to: range.end, depth: range.depth }
  if (['listItem', 'blockquote'].includes(range.parent.type.name)) place = parentOf(place, $from)
  const parent = $from.node(place.depth)
  const isAllOfParent = place.from === $from.start(place.depth) && place.to === $from.end(place.depth)
  if (isAllOfParent && containers.includes(parent.type.name)) place = parentOf(place, $from)
  return withItems(doc, place)
}

function parentOf({ depth }: { depth: number }, position: ResolvedPos) {
  return { from: position.before(depth), to: position.after(depth), depth: depth - 1 }
}

/** If a single list is moved, its items are moved instead, so that they can join the next list. */
function withItems(doc: Node, place: { from: number; to: number; depth: number }): MovedBlocks {
  const nodes = doc.slice(place.from, place.to).content
  const first = nodes.firstChild!
  if (isList(first.type) && nodes.childCount === 1)
    return { ...place, nodes: first.content, start: place.from + 1, list: first }
  const list = first.type.name === 'listItem' ? doc.resolve(place.from).parent : null
  return { ...place, nodes, start: place.from, list }
}

function listBlocks(doc: Node, { to, depth: deepest }: MovedBlocks): Block[] {
  const blocks: Block[] = []
  let further = 0
  const collect = (parent: Node, start: number, depth: number) => {
    parent.forEach((node, offset) => {
      const from = start + offset
      if (!node.isBlock || further >= FURTHEST_BLOCK) return
      if (from >= to) further++
      blocks.push({ from, to: from + node.nodeSize, type: node.type, depth })
      if (depth <= deepest) collect(node, from + 1, depth + 1)
    })
  }
  collect(doc, 0, 0)
  return blocks
}

function findPlaceAbove(doc: Node, blocks: Block[], moved: MovedBlocks): number | null {
  const before = blocks
    .slice(
      0,
      blocks.findIndex(({ from }) => from === moved.from),
    )
    .reverse()
  if (moved.list && before[0] && isList(before[0].type)) before.shift()

  for (const block of before) {
    if (moved.list && isList(block.type)) return block.from
    if (block.depth > moved.depth || (moved.list && block.depth > 0 && block.type.name !== 'listItem')) continue
    const listAbove = moved.list && blocks.find(({ to, type }) => to === block.from && isList(type))
    if (listAbove) return listAbove.to - 1
    if (fitsAt(doc, block.from, moved)) return block.from
  }
  return null
}

function findPlaceBelow(doc: Node, blocks: Block[], moved: MovedBlocks): number | null {
  const after = blocks.slice(blocks.findIndex(({ to }) => to === moved.to) + 1)
  for (const block of after) {
    if (block.depth > moved.depth || (moved.list && block.depth > 1 && block.type.name !== 'listItem')) continue
    const listBelow = moved.list && blocks.find(({ from, type }) => from === block.to && isList(type))
    if (listBelow) return listBelow.from + 1
    if (fitsAt(doc, block.to, moved)) return block.to
  }
  return null
}

/** Whether the blocks may stand at this place. Between the cells of a table, for example, they may not. */
function fitsAt(doc: Node, position: number, { nodes, list }: MovedBlocks): boolean {
  const $position = doc.resolve(position)
  const index = $position.index()
  const accepts = (content: Fragment) => $position.parent.canReplace(index, index, content)
  return accepts(nodes) || (list !== null && accepts(Fragment.from(list.copy(nodes))))
}
