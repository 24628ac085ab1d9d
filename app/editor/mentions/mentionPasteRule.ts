import { PasteRule } from '@tiptap/core'
import type { NodeType } from '@tiptap/pm/model'

/** An address within a pasted text, with the further attributes of its mention. */
interface FoundAddress {
  index: number
  url: string
  [attribute: string]: unknown
}

/** Makes mentions of pasted addresses. The caret stays behind all that was pasted. */
export function mentionPasteRule(type: NodeType, find: (text: string) => FoundAddress[]): PasteRule {
  return new PasteRule({
    find: text => find(text).map(({ index, ...attributes }) => ({ index, text: attributes.url, data: attributes })),
    handler({ state: { tr }, range, match }) {
      tr.replaceWith(range.from, range.to, type.create(match.data))
    },
  })
}
