import type { PageHtml } from '../records'

/** Beyond these a window stands still for many seconds, and again with every key. */
export const MOST_ELEMENTS = 50_000
const MOST_CHARACTERS = 4_000_000

export function isTooLargeToDraw(content: PageHtml): boolean {
  if (content.length > MOST_CHARACTERS && withoutBytes(content).length > MOST_CHARACTERS) return true
  let elements = 0
  for (let at = content.indexOf('</'); at >= 0; at = content.indexOf('</', at + 2)) elements++
  return elements > MOST_ELEMENTS
}

/** Without the bytes of pictures, which are no text. Lines that define one, `[photo]: data:image/…`, are not drawn. */
function withoutBytes(content: PageHtml): string {
  return content.replace(/data:image\/(?<=(?: src="|<p>\[[^\]<]{1,99}\]: ?(?:&lt;)?)data:image\/)[^"<]*/g, '')
}
