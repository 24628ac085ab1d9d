import { markInputRule, markPasteRule, type Mark } from '@tiptap/core'
import { findMarked, type SignedText } from '@/shared/pageHtml/patterns'
import { readInMarkdown } from '../paste/markdown/readInMarkdown'

/** Lets a mark be typed and pasted with these signs around its text, by the rules in `signs.ts`. */
export function withTypedSigns(mark: Mark, signs: readonly string[]): Mark {
  return mark.extend({
    addInputRules() {
      return signs.map(sign => markInputRule({ find: text => atEnd(findMarked(text, sign), text), type: this.type }))
    },
    addPasteRules() {
      return signs.map(sign => {
        return readInMarkdown(markPasteRule({ find: text => findMarked(text, sign).map(withInner), type: this.type }))
      })
    },
  })
}

/** The one that was finished by the last letter. */
export function atEnd(found: readonly SignedText[], text: string) {
  const last = found.at(-1)
  return last && last.index + last.text.length === text.length ? withInner(last) : null
}

/** As the engine's rules expect it. */
export function withInner({ index, text, inner }: SignedText) {
  return { index, text, replaceWith: inner }
}
