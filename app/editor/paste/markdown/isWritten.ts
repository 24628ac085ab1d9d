import { copiedHere } from '../pasting'

/** Blocks with a form of their own. */
const formed = /<(?:h[1-6]|[uo]l|li|table|t[dr]|blockquote|pre)\b|\bmso-list:/i

/**
 * Whether the form of a pasted text may be written in signs. A text with headings, lists or the like has its form: there
 * "-" and "*" are letters.
 */
export function isWritten(data: DataTransfer | null | undefined): boolean {
  const html = data?.getData('text/html') ?? ''
  return !copiedHere.test(html) && !formed.test(html)
}
