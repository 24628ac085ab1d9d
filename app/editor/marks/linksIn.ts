import type { Mark, MarkType, Node } from '@tiptap/pm/model'
import { find } from 'linkifyjs'

export interface TextLink {
  from: number
  to: number
  node: Node
  link: Mark
}

/** The links that share a letter with this part of a page. */
export function linksIn(doc: Node, from: number, to: number, type: MarkType): TextLink[] {
  const links: TextLink[] = []
  doc.nodesBetween(Math.max(0, from), Math.min(doc.content.size, to), (node, position) => {
    const link = type.isInSet(node.marks)
    if (link) links.push({ from: position, to: position + node.nodeSize, node, link })
  })
  return links
}

/** Whether the text is the address to which it leads, and no other words. "a.org" may also lead to "https://a.org/". */
export function isAddressOf(node: Node | null, link: Mark): boolean {
  const text = node?.text ?? ''
  const [said] = find(text, { defaultProtocol: protocolOf(link) })
  return said?.value === text && [said.href, `${said.href}/`].includes(String(link.attrs.href))
}

/** What an address has there that names no protocol. */
export function protocolOf(link?: Mark): 'http' | 'https' {
  return String(link?.attrs.href).startsWith('https:') ? 'https' : 'http'
}
