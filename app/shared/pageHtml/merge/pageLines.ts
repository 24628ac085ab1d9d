import { isLine, type PageElement, type PageNode } from './elements'

/** A line with the lists and quotes in which it stands, or a block without lines, such as a picture or a table. */
export interface PageLine {
  node: PageNode
  /** From the outermost. */
  within: readonly PageElement[]
  /** In a list. */
  item: PageElement | undefined
  /** Lines that follow each other in a page have numbers that do. Each of the joined pages begins with another one. */
  place: number
}

export type Lines = readonly PageLine[]

/** An item of a list is one line and the lists below it. What is written in another way stays a block. */
export function listLines(blocks: readonly PageNode[], start = 0): PageLine[] {
  const lines: PageLine[] = []
  const add = (node: PageNode, within: readonly PageElement[], item?: PageElement) =>
    lines.push({ node, within, item, place: start + lines.length })
  const addItems = (list: PageElement, outer: readonly PageElement[]): boolean => {
    const within = [...outer, list]
    return (
      list.children.length > 0 &&
      list.children.every(item => {
        if (typeof item === 'string' || item.name !== 'li') return false
        const [node, ...lists] = item.children
        if (typeof node !== 'object' || !isLine(node) || node.name === 'pre') return false
        add(node, within, item)
        return lists.every(inner => isList(inner) && addItems(inner, within))
      })
    )
  }
  const addBlocks = (nodes: readonly PageNode[], within: readonly PageElement[]) => {
    for (const node of nodes) {
      const { length } = lines
      if (isList(node) && addItems(node, within)) continue
      lines.length = length
      if (isQuote(node) && node.children.length > 0) addBlocks(node.children, [...within, node])
      else add(node, within)
    }
  }
  addBlocks(blocks, [])
  return lines
}

/** The blocks that hold these lines. Those of two pages that follow each other can share a list. */
export function writeLines(lines: readonly PageLine[]): PageNode[] {
  const page: PageNode[] = []
  const open: { source: PageElement; children: PageNode[] }[] = []
  let previous = -1
  for (const { node, within, item, place } of lines) {
    const isSame = (one: PageElement, other?: PageElement) =>
      one === other || (place !== previous + 1 && one.name === other?.name)
    const depth = open.findIndex(({ source }, at) => !isSame(source, within[at]))
    if (depth >= 0) open.length = depth
    for (const [at, list] of open.entries()) list.source = within[at]!
    for (const source of within.slice(open.length)) {
      const parent = open.at(-1)
      const isInList = parent && isList(parent.source)
      // Its item has gone.
      const isFirst = isInList && parent.children.length === 0
      const children = isFirst ? parent.children : []
      const siblings = isInList ? (parent.children.at(-1) as PageElement | undefined)?.children : parent?.children
      if (!isFirst) ((siblings ?? page) as PageNode[]).push({ ...source, children })
      open.push({ source, children })
    }
    const parent = open.at(-1)
    const isItem = parent && isList(parent.source)
    const added = isItem ? { ...(item ?? plainItem), children: [node] } : node
    ;(parent?.children ?? page).push(added)
    previous = place
  }
  return page
}

const plainItem: PageElement = { name: 'li', attributes: new Map(), children: [] }

function isList(node: PageNode): node is PageElement {
  return typeof node === 'object' && /^[uo]l$/.test(node.name)
}

function isQuote(node: PageNode): node is PageElement {
  return typeof node === 'object' && node.name === 'blockquote'
}
