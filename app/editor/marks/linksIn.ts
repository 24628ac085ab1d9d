import type { Mark, MarkType, Node } from '@tiptap/pm/model'

export interface TextLink {
  from: number
  to: number
  text: string
  link: Mark
}

/** The links that share a letter with this part of a page. A bold word in one is a part of it. */
export function linksIn(doc: Node, from: number, to: number, type: MarkType): TextLink[] {
  const links: TextLink[] = []
  doc.nodesBetween(Math.max(0, from), Math.min(doc.content.size, to), ({ marks, nodeSize, text = '' }, position) => {
    const link = type.isInSet(marks)
    const last = links.at(-1)
    if (link && last?.to === position && last.link.eq(link)) {
      last.to += nodeSize
      last.text += text
    } else if (link) links.push({ from: position, to: position + nodeSize, text, link })
  })
  return links
}
