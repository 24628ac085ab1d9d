import type { PageHtml } from '../records'

/** Beyond these a window stands still for many seconds, and again with every key. */
export const MOST_ELEMENTS = 50_000
const MOST_CHARACTERS = 4_000_000

/** The longest paragraph of a novel has a third of this. Only longer ones are worth a closer look. */
const LONG_PARAGRAPH = 30_000
const MOST_IN_PARAGRAPH = 3000
/** Labels and pictures within a text, each of which is drawn by itself. */
const costly = /[\s>]#|!\[|&lt;img\s/gi
/** Hundreds of accents on one letter. */
const pile = /\p{M}{500}/u

export function isTooLargeToDraw(content: PageHtml): boolean {
  if (content.length > MOST_CHARACTERS && withoutBytes(content).length > MOST_CHARACTERS) return true
  let elements = 0
  for (let at = content.indexOf('</'); at >= 0; at = content.indexOf('</', at + 2)) elements++
  return elements > MOST_ELEMENTS || (content.length > LONG_PARAGRAPH && hasCostlyParagraph(content))
}

function hasCostlyParagraph(content: PageHtml): boolean {
  for (let start = content.indexOf('<p>'); start >= 0;) {
    const next = content.indexOf('<p>', start + 3)
    const end = next < 0 ? content.length : next
    if (end - start > LONG_PARAGRAPH) {
      const closing = content.indexOf('</p>', start)
      const text = content.slice(start, closing < 0 ? end : closing)
      if (text.length > LONG_PARAGRAPH && (pile.test(text) || (text.match(costly)?.length ?? 0) > MOST_IN_PARAGRAPH)) {
        return true
      }
    }
    start = next
  }
  return false
}

/** Without the bytes of pictures, which are no text. Lines that define one, `[photo]: data:image/…`, are not drawn. */
function withoutBytes(content: PageHtml): string {
  return content.replace(/data:image\/(?<=(?: src="|<p>\[[^\]<]{1,99}\]: ?(?:&lt;)?)data:image\/)[^"<]*/g, '')
}
