/** Marks of a page as HTML. */
export const markTags: Record<string, string> = {
  bold: 'strong',
  italic: 'em',
  strike: 's',
  highlight: 'mark',
  underline: 'u',
  subscript: 'sub',
  superscript: 'sup',
  code: 'code',
  kbd: 'kbd',
}
