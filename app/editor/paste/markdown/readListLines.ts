import { Fragment, type Node, type Schema } from '@tiptap/pm/model'
import { listItemPattern, readTaskLine, type Line } from './Line'

interface List {
  indent: number
  isOrdered: boolean
  /** Its first number. */
  start: number
  items: Item[]
}
interface Item {
  line: Line
  lists: List[]
}

/**
 * Makes a list of the lines. A line that is indented further belongs to the item above. The first line must begin an
 * item.
 */
export function readListLines(lines: readonly Line[], schema: Schema): Node {
  const open: List[] = []
  for (const line of lines) {
    const marker = listItemPattern.exec(line.text)
    if (marker) addItem(open, marker, line)
    else appendToItem(open.at(-1)!.items.at(-1)!, line, schema)
  }
  return toNode(open[0]!, schema)
}

function addItem(open: List[], [marker, space = '']: RegExpExecArray, { text, content }: Line): void {
  const item: Item = { line: { text: text.slice(marker.length), content: content.cut(marker.length) }, lists: [] }
  const isOrdered = /\d/.test(marker)
  while (open.length > 1 && space.length < open.at(-1)!.indent) open.pop()
  const isBeside = open.length > 1 && space.length <= open.at(-1)!.indent && open.at(-1)!.isOrdered !== isOrdered
  if (isBeside) open.pop()

  const list = open.at(-1)
  if (list && !isBeside && space.length <= list.indent) {
    list.items.push(item)
    return
  }
  const nested: List = { indent: space.length, isOrdered, start: parseInt(marker), items: [item] }
  list?.items.at(-1)!.lists.push(nested)
  open.push(nested)
}

/** Appends a line without a marker to the text of the item above. */
function appendToItem({ line }: Item, { text, content }: Line, schema: Schema): void {
  const start = text.length - text.trimStart().length
  line.text += ` ${text.slice(start)}`
  line.content = line.content.append(Fragment.from(schema.text(' '))).append(content.cut(start))
}

function toNode({ isOrdered, start, items }: List, schema: Schema): Node {
  const { bulletList, orderedList, listItem, paragraph } = schema.nodes
  const content = items.map(({ line, lists }) => {
    const first = readTaskLine(line, schema) ?? paragraph!.create(null, line.content)
    return listItem!.create(null, [first, ...lists.map(list => toNode(list, schema))])
  })
  return isOrdered ? orderedList!.create({ start }, content) : bulletList!.create(null, content)
}
