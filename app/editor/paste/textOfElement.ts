import type { Node } from '@tiptap/pm/model'
import { readPageWords } from '@/entities/page/plainPageWords'
import { writePageHtml } from '@/shared/pageHtml'

/** The text that stands for a link, formula or the like: its title or source. */
export function textOfElement(node: Node): string {
  return readPageWords(writePageHtml(node.type.schema.nodes.doc!.create(null, node)))
    .map(({ text }) => text)
    .join('')
    .trim()
}
