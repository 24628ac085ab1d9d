import type { Node } from '@tiptap/pm/model'
import { countAnchors, toAnchor } from '@/shared/pageHtml/headingAnchors'
import { decodePath } from '@/shared/pageHtml/patterns'
import type { TabData } from '@/shared/records'

/** Opens a page at the heading that a link names behind its path: "Plan.md#next-steps", or "#Next steps|then". */
export function headingIn(link: unknown): TabData {
  return { focus: /#[^|]+/.exec(String(link))?.[0] }
}

/** Where the heading is to which "#next-steps" or "#Next steps" leads. */
export function findHeading(doc: Node, link: string): number | null {
  const wanted = toAnchor(decodePath(link))
  const anchorOf = countAnchors()
  let found: number | null = null
  doc.descendants((node, position) => {
    if (found !== null || node.type.name !== 'heading') return
    if (wanted === anchorOf(node.textContent)) found = position
  })
  return found
}
