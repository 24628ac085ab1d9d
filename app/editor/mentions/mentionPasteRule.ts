import { PasteRule } from '@tiptap/core'
import type { NodeType } from '@tiptap/pm/model'

/** An address in a pasted text, with the other attributes for its mention. */
interface FoundAddress {
  index: number
  url: string
  [attribute: string]: unknown
}

/** Replaces pasted addresses of issues by mentions. The caret stays behind the pasted text. */
export function mentionPasteRule(type: NodeType, find: (text: string) => FoundAddress[]): PasteRule {
  return new PasteRule({
    find: text => find(text).map(({ index, ...attributes }) => ({ index, text: attributes.url, data: attributes })),
    handler({ state: { tr }, range, match }) {
      tr.replaceWith(range.from, range.to, type.create(match.data))
    },
  })
}
