import { Fragment, type Mark, type Node } from '@tiptap/pm/model'

/**
 * The smallest part of a page that is compared with its file, and kept or written as a whole: a block such as a
 * paragraph or a table, or one item of a list.
 */
export interface Unit {
  node: Node
  /** Of an item: its list, and its index in it. */
  list?: Node
  index: number
  /** The item to which that list belongs, where nested items are units of their own. */
  parent?: Unit
  /** Equal for units that are written alike. The colour of a highlight, for example, is in no file. */
  key: string
}

/**
 * Attributes that are in no file. If one were missing here, its blocks would count as changed at each save. That would
 * cost time, but change no text.
 */
const unwritten: Record<string, readonly string[]> = {
  heading: ['id'],
  blockquote: ['id'],
  'mermaid-component': ['id'],
  taskItemContent: ['id'],
  inlineDocumentLink: ['title'],
  highlight: ['color'],
  link: ['reference'],
  tableCell: ['colwidth'],
  tableHeader: ['colwidth'],
}

/** With `splitsItems` an item that is nested in another one is a unit of its own, which follows it. */
export function toUnits(blocks: readonly Node[], splitsItems = false): Unit[] {
  return blocks.flatMap(block => {
    if (!block.type.name.endsWith('List')) return { node: block, index: 0, key: keyOf(block) }
    if (splitsItems) return itemsOf(block)
    return block.content.content.map((node, index) => ({
      node,
      list: block,
      index,
      key: block.type.name + keyOf(node),
    }))
  })
}

function itemsOf(list: Node, parent?: Unit): Unit[] {
  return list.content.content.flatMap((item, index) => {
    const [line, ...nested] = item.content.content
    const node = item.copy(Fragment.from(line))
    const unit: Unit = { node, list, index, parent, key: '' }
    unit.key = `${depthOf(unit)} ${list.type.name}${keyOf(node)}`
    return [unit, ...nested.flatMap(lower => itemsOf(lower, unit))]
  })
}

/** How many items hold this one. */
export function depthOf({ parent }: Unit): number {
  return parent ? depthOf(parent) + 1 : 0
}

/** Whether this is an item of a list that has begun above, so that no empty line has to go before it. */
export function goesOnWithList({ index, parent }: Unit): boolean {
  return index > 0 || parent !== undefined
}

export function numberOf({ list, index }: Unit): number {
  return Number(list?.attrs.start ?? 1) + index
}

export function isSameUnit(one: Unit, other: Unit | undefined): boolean {
  return one.key === other?.key && one.index === other.index && numberOf(one) === numberOf(other)
}

function keyOf(node: Node): string {
  const marks = node.marks.map(describe).join('')
  if (node.isText) return `${marks}\0${node.text}\0`
  return `${marks}${describe(node)}(${node.content.content.map(keyOf).join('')})`
}

function describe({ type: { name }, attrs }: Node | Mark): string {
  const written = Object.keys(attrs).filter(key => !unwritten[name]?.includes(key))
  // A task that repeats has its id in the file: "rrule:ID:FREQ=DAILY".
  if (attrs.rrule) written.push('id')
  return written.length ? name + JSON.stringify(written.map((key): unknown => attrs[key])) : name
}
