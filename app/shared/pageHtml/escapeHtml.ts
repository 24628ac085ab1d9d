const references: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  '\n': '&#10;',
  '\r': '&#13;',
}

/** Text of a line. A line break in it is written as a reference, since others search the page line by line. */
export function escapeText(text: string): string {
  return /[&<>\n\r]/.test(text) ? text.replace(/[&<>\n\r]/g, character => references[character]!) : text
}

/** Text of a code block, which keeps its line breaks. */
export function escapeCode(text: string): string {
  return /[&<>]/.test(text) ? text.replace(/[&<>]/g, character => references[character]!) : text
}

/** "<" and ">" too: whoever looks for the end of a tag must not find one in a value. */
export function escapeAttribute(value: string): string {
  return /[&<>"\n\r]/.test(value) ? value.replace(/[&<>"\n\r]/g, character => references[character]!) : value
}
