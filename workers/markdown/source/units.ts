import { Fragment, type Mark, type Node } from '@tiptap/pm/model'

/** What is kept or written as a whole: a block of the page, or an item of a list that is one. */
export interface Unit {
  node: Node
  /** Of an item: its list, and its place in it. */
  list?: Node
  place: number
  /** The item to which that list belongs, where nested items are units of their own. */
  parent?: Unit
  /** The same for units that a file cannot tell apart. */
  key: string
}

/** No file holds them. Attributes that are missing here only cost a closer look. */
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

/** With `splitsItems` an item does not hold those that are nested in it: they follow it. */
export function toUnits(blocks: readonly Node[], splitsItems = false): Unit[] {
  return blocks.flatMap(block => {
    if (!block.type.name.endsWith('List')) return { node: block, place: 0, key: keyOf(block) }
    if (splitsItems) return itemsOf(block)
    return block.content.content.map((node, place) => ({
      node,
      list: block,
      place,
      key: block.type.name + keyOf(node),
    }))
  })
}

function itemsOf(list: Node, parent?: Unit): Unit[] {
  return list.content.content.flatMap((item, place) => {
    const [line, ...nested] = item.content.content
    const node = item.copy(Fragment.from(line))
    const unit: Unit = { node, list, place, parent, key: '' }
    unit.key = `${depthOf(unit)} ${list.type.name}${keyOf(node)}`
    return [unit, ...nested.flatMap(lower => itemsOf(lower, unit))]
  })
}

/** How many items hold this one. */
export function depthOf({ parent }: Unit): number {
  return parent ? depthOf(parent) + 1 : 0
}

/** Whether no empty line goes before it, because it is not the first of its list, or that list belongs to an item. */
export function goesOnWithList({ place, parent }: Unit): boolean {
  return place > 0 || parent !== undefined
}

export function numberOf({ list, place }: Unit): number {
  return Number(list?.attrs.start ?? 1) + place
}

export function isSameUnit(one: Unit, other: Unit | undefined): boolean {
  return one.key === other?.key && one.place === other.place && numberOf(one) === numberOf(other)
}

function keyOf(node: Node): string {
  const marks = node.marks.map(describe).join('')
  if (node.isText) return `${marks}\0${node.text}\0`
  return `${marks}${describe(node)}(${node.content.content.map(keyOf).join('')})`
}

function describe({ type: { name }, attrs }: Node | Mark): string {
  const written = Object.keys(attrs).filter(key => !unwritten[name]?.includes(key))
  // A task that repeats has its id in the file.
  if (attrs.rrule) written.push('id')
  return written.length ? name + JSON.stringify(written.map((key): unknown => attrs[key])) : name
}
