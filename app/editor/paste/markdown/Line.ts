/** A pasted paragraph. */
export interface Line {
  text: string
  /** It begins like an item of a list, and is none: see `markOtherNumbers`. */
  isText?: true
}

/** "1986. Then" is no item: a sentence ended with that year. Nor is "* * *", which parts two texts. */
const listItemPattern = /^([ \t]*)(?:[-*+]|\d{1,3}[.)])\s(?!(?:[-*+]\s)+[-*+]\s*$)/

/** What stands before the words of an item, and the blanks before that. */
export function readMarker({ text, isText }: Line): { marker: string; indent: number; number: number | null } | null {
  const [marker, indent = ''] = (!isText && listItemPattern.exec(text)) || []
  if (marker === undefined) return null
  return { marker, indent: indent.length, number: /\d/.test(marker) ? parseInt(marker, 10) : null }
}
