import { Fragment, type Node, type Schema } from '@tiptap/pm/model'
import { readMarker, readTaskLine, type Line } from './Line'

interface List {
  indent: number
  isOrdered: boolean
  /** Its first number. */
  start: number
  items: Item[]
}
interface Item {
  /** One of text, and those that go on with it. */
  lines: Line[]
  lists: List[]
}

/**
 * Makes a list of the lines. A line that is indented further belongs to the item above. The first line must begin an
 * item.
 */
export function readListLines(lines: readonly Line[], schema: Schema): Node {
  const open: List[] = []
  for (const line of lines) {
    const marker = readMarker(line)
    if (marker) addItem(open, marker, line)
    else open.at(-1)!.items.at(-1)!.lines.push(withoutIndent(line))
  }
  return toNode(open[0]!, schema)
}

function addItem(
  open: List[],
  { marker, indent, number }: NonNullable<ReturnType<typeof readMarker>>,
  { text, content }: Line,
): void {
  const line = { text: text.slice(marker.length), content: content.cut(marker.length) }
  const item: Item = { lines: [line], lists: [] }
  const isOrdered = number !== null
  while (open.length > 1 && indent < open.at(-1)!.indent) open.pop()
  const isBeside = open.length > 1 && indent <= open.at(-1)!.indent && open.at(-1)!.isOrdered !== isOrdered
  if (isBeside) open.pop()

  const list = open.at(-1)
  if (list && !isBeside && indent <= list.indent) {
    list.items.push(item)
    return
  }
  const nested: List = { indent, isOrdered, start: number ?? 1, items: [item] }
  list?.items.at(-1)!.lists.push(nested)
  open.push(nested)
}

function withoutIndent({ text, content }: Line): Line {
  const start = text.length - text.trimStart().length
  return { text: text.slice(start), content: content.cut(start) }
}

function joinLines(lines: readonly Line[], schema: Schema): Line {
  const space = schema.text(' ')
  return {
    text: lines.map(({ text }) => text).join(' '),
    content: Fragment.from(lines.flatMap(({ content }, at) => [...(at ? [space] : []), ...content.content])),
  }
}

function toNode({ isOrdered, start, items }: List, schema: Schema): Node {
  const { bulletList, orderedList, listItem, paragraph } = schema.nodes
  const content = items.map(({ lines, lists }) => {
    const line = joinLines(lines, schema)
    const first = readTaskLine(line, schema) ?? paragraph!.create(null, line.content)
    return listItem!.create(null, [first, ...lists.map(list => toNode(list, schema))])
  })
  return isOrdered ? orderedList!.create({ start }, content) : bulletList!.create(null, content)
}
