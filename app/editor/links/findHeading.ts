import type { Node } from '@tiptap/pm/model'
import { decodePath } from '@/shared/pageHtml/patterns'
import type { TabData } from '@/shared/records'

/** Opens a page at the heading that a link names behind its path: "Plan.md#next-steps", or "#Next steps|then". */
export function headingIn(link: unknown): TabData {
  return { focus: /#[^|]+/.exec(String(link))?.[0] }
}

/** Where the heading is to which "#next-steps" or "#Next steps" leads. */
export function findHeading(doc: Node, link: string): number | null {
  const wanted = toAnchor(decodePath(link))
  const anchors: string[] = []
  let found: number | null = null
  doc.descendants((node, position) => {
    if (found !== null || node.type.name !== 'heading') return
    const anchor = toAnchor(node.textContent)
    const before = anchors.filter(other => other === anchor).length
    anchors.push(anchor)
    if (wanted === (before > 0 ? `${anchor}-${before}` : anchor)) found = position
  })
  return found
}

/** As GitHub makes it, since tables of contents are written for that. */
function toAnchor(heading: string): string {
  return heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{Nd}\p{Pc}\- ]/gu, '')
    .replaceAll(' ', '-')
}
