import { PasteRule } from '@tiptap/core'
import type { NodeType } from '@tiptap/pm/model'

/** An address in a pasted text, with the other attributes for its mention. */
interface FoundAddress {
  index: number
  url: string
  [attribute: string]: unknown
}

/** What stands before an address that is part of a link, of another address, of a quotation or of code: "[#12](", "?url=". */
const belongsToOther = /(?:\](?:\(|:\s*)<?|["'`=/[„‚\p{Pi}\p{Pf}])$/u

/** Replaces pasted addresses of issues by mentions. The caret stays behind the pasted text. */
export function mentionPasteRule(type: NodeType, find: (text: string) => FoundAddress[]): PasteRule {
  return new PasteRule({
    find: text =>
      find(text)
        .filter(({ index }) => !belongsToOther.test(text.slice(0, index)))
        .map(({ index, ...attributes }) => ({ index, text: attributes.url, data: attributes })),
    handler({ state: { doc, schema, tr }, range: { from, to }, match }) {
      if (!doc.rangeHasMark(from, to, schema.marks.code!)) tr.replaceWith(from, to, type.create(match.data))
    },
  })
}
