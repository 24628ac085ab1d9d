import { isContainer, isLine, type PageElement, type PageNode } from './elements'

export interface Place {
  /** The names of the elements in which the line stands. */
  within: string
  /** With the line, or with its item in a list. */
  siblings: readonly PageNode[]
  /** Below it, in its item. */
  hasLists: boolean
}

/** In their order. */
export type Lines = ReadonlyMap<PageElement, Place>

/** Without code, which keeps its blanks and line breaks. */
export function listLines(blocks: readonly PageNode[], within = '', lines = new Map<PageElement, Place>()): Lines {
  for (const node of blocks) {
    if (typeof node === 'string') continue
    if (isContainer(node)) {
      listLines(node.children, `${within} ${node.name}`, lines)
      const [line, ...lists] = node.children as PageElement[]
      const place = node.name === 'li' && lines.get(line!)
      if (place) lines.set(line!, { ...place, siblings: blocks, hasLists: lists.length > 0 })
    } else if (isLine(node) && node.name !== 'pre') {
      lines.set(node, { within, siblings: blocks, hasLists: false })
    }
  }
  return lines
}
