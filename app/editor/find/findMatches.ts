import type { Range } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { escapeRegExp } from 'lodash-es'
import { foldInPlace, foldLetters } from '@/shared/names/foldLetters'
import { InlineDocumentLink, InlineEvent } from '@/shared/pageHtml'
import { wordsOfLink } from '@/shared/pageHtml/linkWords'

/**
 * Finds the term in upper or lower case, with or without accents. A match can be partly bold, or stand in the name of a
 * linked page or event, which is marked as a whole, but cannot extend over two blocks. `before` is a pattern for what
 * has to stand before it.
 */
export function findMatches(doc: Node, term: string, before = ''): Range[] {
  if (!term) return []
  // An accent can be a character of its own behind the letter.
  const letters = [...foldLetters(term)].map(letter => `${escapeRegExp(letter)}[\\u0300-\\u036F]*`)
  const pattern = new RegExp(before + letters.join(''), 'giu')
  const matches: Range[] = []
  doc.descendants((line, pos) => {
    if (!line.isTextblock) return true
    const text = line.children.map(shownOrNone).join('')
    for (const { 0: found, index } of foldInPlace(text).matchAll(pattern)) {
      const from = pos + 1 + placeOf(index, line)
      const to = pos + 2 + placeOf(index + found.length - 1, line)
      // A name in which the term stands twice is one match.
      if (from >= (matches.at(-1)?.to ?? 0)) matches.push({ from, to })
    }
    return false
  })
  return matches
}

/** What a part of a line shows: its text, or the name of the page or event to which it leads. */
export function shownText({ text, type, attrs }: Node): string {
  if (type.name === InlineDocumentLink.name) return wordsOfLink(attrs)
  return text ?? (type.name === InlineEvent.name ? String(attrs.name) : '')
}

/** A formula counts as a character that cannot be typed, so no match contains it. */
function shownOrNone(part: Node): string {
  return shownText(part) || '\0'
}

/** Where a character of the line's text stands in the document. All of a name stand in one place. */
function placeOf(character: number, line: Node): number {
  let place = 0
  for (const part of line.children) {
    const { length } = shownOrNone(part)
    if (character < length) return part.isText ? place + character : place
    character -= length
    place += part.nodeSize
  }
  return place
}
