import type { Node } from '@tiptap/pm/model'
import { columnsOf, delimiterRowPattern, isBlank, listItemPattern, rulePattern, startsBlock } from './blockStarts'
import { createNode, createParagraph } from './pageNodes'
import type { ItemStart, ReadBlocks } from './readBlocks'
import type { BlockReading } from './BlockReading'
import { readFence, startsCode } from './readFence'
import { readTask } from './readTask'
import { takeRoom } from './takeRoom'

interface OpenList {
  /** "-", "*" or "+", or what follows the numbers: "." or ")". An item with another sign begins another list. */
  sign: string
  start: number
  column: number
  items: OpenItem[]
}

interface OpenItem {
  text: string
  /** Where its text begins, which is 2 for "- a". What is indented so far below it belongs to the item. */
  contentColumn: number
  lists: OpenList[]
}

interface ItemLine {
  sign: string
  number: number
  column: number
  contentColumn: number
  text: string
}

/**
 * Reads a list with all that is nested in it. In a page an item holds one line of text and further lists. Any other
 * block in it, such as a quote, ends the list and becomes the next block of the page.
 */
export function readList(lines: readonly string[], start: number, reading: BlockReading): ReadBlocks {
  const first = readItemLine(lines[start]!)!
  const root: OpenList = { sign: first.sign, start: first.number, column: first.column, items: [] }
  const path: OpenItem[] = []
  const itemStarts: ItemStart[] = []

  let at = start
  for (; at < lines.length; at++) {
    const line = lines[at]!
    if (isBlank(line)) {
      const next = findNestedItem(lines, at, path)
      if (next < 0) break
      at = next - 1
      continue
    }

    const item = rulePattern.test(line) ? null : readItemLine(line)
    if (item) {
      if (!addItem(item, root, path, reading)) break
      itemStarts.push({ line: at, isNested: path.length > 1 })
      if (!startsCode(item.text, lines, at, reading)) continue
      path.at(-1)!.text = ''
      return { ...readCodeInItem(lines, at, item, toNode(root, reading)), itemStarts }
    }
    const goesOn = /^\s/.test(line) && !startsBlock(line.trimStart()) && !delimiterRowPattern.test(lines[at + 1] ?? '')
    const column = columnsOf(/^\s*/.exec(line)![0])
    if (!goesOn || (reading.pasted && column < root.column)) break
    const last = path.at(-1)!
    const text = line.trim()
    if (!isOwnLine(text, lines[at - 1]!, last, reading)) last.text = `${last.text.trimEnd()} ${text}`.trimStart()
    else if (column === root.column) break
    else addItem(readItemLine(`${' '.repeat(column)}- ${text}`)!, root, path, reading)
  }
  return { blocks: [toNode(root, reading)], end: at, itemStarts }
}

/** Whether the line below an item stands for itself. In a file it goes on with the item. */
function isOwnLine(text: string, above: string, item: OpenItem, { pasted }: BlockReading): boolean {
  return pasted !== undefined && text !== '' && item.text !== '' && !pasted.isWrapped(above, text)
}

function readItemLine(line: string): ItemLine | null {
  const match = listItemPattern.exec(line)
  if (!match) return null
  const [, indent = '', marker = '', gap = ' ', text = ''] = match
  const column = columnsOf(indent)
  const markerEnd = column + marker.length
  // More than four blanks after the marker belong to the text.
  const gapWidth = columnsOf(' '.repeat(markerEnd) + gap) - markerEnd
  const number = parseInt(marker, 10)
  return {
    sign: marker.at(-1)!,
    number: Number.isNaN(number) ? 1 : number,
    column,
    contentColumn: markerEnd + (text && gapWidth <= 4 ? gapWidth : 1),
    text,
  }
}

/**
 * The columns at which the text of the last list item begins, and of those that hold it: 2 and 4 for "- a\n  - b". A
 * line below belongs to the last item whose column it reaches, and is code when it is indented by four more. `above` is
 * the answer for the lines before these.
 */
export function openColumnsOf(lines: readonly string[], above: readonly number[]): number[] {
  const columns = [...above]
  for (const line of lines) {
    const item = readItemLine(line)
    if (!item) continue
    while (columns.length && item.column < columns.at(-1)!) columns.pop()
    // An item without text ends with the empty line below it.
    if (item.text) columns.push(item.contentColumn)
  }
  return columns
}

/** The line of the next item, if only empty lines go before it and it is nested in an item above them; otherwise -1. */
function findNestedItem(lines: readonly string[], from: number, path: readonly OpenItem[]): number {
  let at = from
  while (at < lines.length && isBlank(lines[at]!)) at++
  const item = at < lines.length ? readItemLine(lines[at]!) : null
  return item && path[0] && item.column >= path[0].contentColumn ? at : -1
}

/** False when the item begins a list of its own beside this one. */
function addItem(line: ItemLine, root: OpenList, path: OpenItem[], reading: BlockReading): boolean {
  while (path.length && line.column < path.at(-1)!.contentColumn) path.pop()

  const parent = path.at(-1)
  let list = parent ? parent.lists.at(-1) : root
  if (list?.sign !== line.sign) {
    if (!parent) return addBelowLast(line, root, path, reading)
    list = { sign: line.sign, start: line.number, column: line.column, items: [] }
    parent.lists.push(list)
  }
  const contentColumn = reading.pasted ? line.column + 1 : line.contentColumn
  const item: OpenItem = { text: line.text, contentColumn, lists: [] }
  list.items.push(item)
  path.push(item)
  return true
}

/**
 * An indented item with another sign is meant to be nested in the last one, even where it lacks a blank for that:
 * "  - b" below "1. a" should have three.
 */
function addBelowLast(line: ItemLine, root: OpenList, path: OpenItem[], reading: BlockReading): boolean {
  const last = root.items.at(-1)
  if (!last || line.column <= root.column) return false
  path.push(last)
  return addItem({ ...line, column: last.contentColumn }, root, path, reading)
}

function readCodeInItem(lines: readonly string[], at: number, item: ItemLine, list: Node): ReadBlocks {
  const code = readFence([' '.repeat(item.contentColumn) + item.text, ...lines.slice(at + 1)], 0)
  return { blocks: [list, ...code.blocks], end: at + code.end }
}

function toNode({ sign, start, items }: OpenList, reading: BlockReading): Node {
  takeRoom(reading, items.length)
  const isBullet = '-*+'.includes(sign)
  const content = items.map(({ text, lists }) => {
    const line = readTask(text, reading) ?? createParagraph(reading.readText(text, 'line'))
    return createNode('listItem', null, [line, ...lists.map(list => toNode(list, reading))])
  })
  return createNode(isBullet ? 'bulletList' : 'orderedList', isBullet ? null : { start }, content)
}
