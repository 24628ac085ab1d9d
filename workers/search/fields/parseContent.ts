import { decodeHTML } from 'entities'

const hiddenElements = /<(script|style)\b[^]*?(?:<\/\1>|$)/gi
/** A mark may begin in the middle of a word. */
const markTags = /<\/?(?:a|b|i|u|s|em|strong|span|mark|code|sub|sup)(?:\s[^<>]*)?>/gi
const otherTags = /<\/?[a-z][\w-]*(?:\s[^<>]*)?\/?>/gi

/** The text of HTML. Markdown and plain text stay as they are. */
export function parseContent(markup: string | null | undefined): string {
  if (!markup) return ''
  if (!markup.startsWith('<') && !markup.endsWith('>')) return markup
  const text = markup.replace(hiddenElements, ' ').replace(markTags, '').replace(otherTags, ' ')
  return decodeHTML(text).replace(/ {2,}/g, ' ').trim()
}
