import type { MatchedTerms } from '@/shared/bus/requests/search'
import { asWrittenIn, foldLetters } from '@/shared/names/foldLetters'

const links = /!?\[([^\][\n]*)\]\((?:[^()\n]|\([^()\n]*\))*\)/g
const references = /(?<!\])!?\[([^\][\n]*)\](?:\[([^\][\n]*)\])?(?!:)/g
const definitions = /^ {0,3}\[([^\][\n]+)\]:/gm
const lineMarks = /^[ \t]*(?:(?:#{1,6}|>|[-*+]|\d+\.) +|\[[ x]\](?: +|$))+|^\|[-:| ]+\|$/gm
const inlineMarks = /\\([!-/:-@[-`{-~])|[*`]+|~~|==|\[\[|\]\]|-{3,}|<\/?[a-z][^<>\n:]*>/g

/**
 * Markdown without its signs, for an excerpt. If the match is in something that would be left out, such as the address
 * of a link, the text stays as it is.
 */
export function readableText(markdown: string, match: MatchedTerms): string {
  // A page can give the addresses of its links elsewhere, by their names. Other brackets are text.
  const names = new Set(Array.from(markdown.matchAll(definitions), ([, name]) => name!.toLowerCase()))
  const readReference = (source: string, text: string, name?: string) =>
    names.has((name || text).toLowerCase()) ? text : source
  const readLinks = (text: string) => text.replace(links, '$1').replace(references, readReference)

  // Twice, since a picture can stand within a link.
  const text = readLinks(readLinks(markdown)).replace(lineMarks, '').replace(inlineMarks, '$1')
  const lowerText = foldLetters(text)
  const hasAll = Object.keys(match).every(
    term => !match[term]?.includes('content') || lowerText.includes(asWrittenIn(lowerText, term)),
  )
  return hasAll ? text : markdown
}
