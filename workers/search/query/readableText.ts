import type { MatchedTerms } from '@/shared/bus/requests/search'
import { asWrittenIn, foldLetters } from '@/shared/names/foldLetters'

const links = /!?\[([^\][\n]*)\]\(((?:[^()\n]|\([^()\n]*\))*)\)/g
const wikilinks = /(!?)\[\[([^\][|\n]+)(?:\|([^\][\n]*))?\]\]/g
const references = /(?<!\])!?\[([^\][\n]*)\](?:\[([^\][\n]*)\])?(?!:)/g
const definitions = /^ {0,3}\[([^\][\n]+)\]:/gm
const lineMarks = /^[ \t]*(?:(?:#{1,6}|>|[-*+]|\d+\.) +|\[[ x]\](?: +|$))+/gm
const tableLines = /^[ \t]*\|.*$/gm
const columnRules = /^(?:[ \t]*\|)?(?:[ \t]*:?-+:?[ \t]*\|)+[ \t:-]*$/gm
/** `_old_`, but not `snake_case`. */
const emphasis = /(?<![\p{L}\p{N}\\`_])(_{1,3})(?=\S)([^_\n]*[^_\s\\])\1(?![\p{L}\p{N}_])/gu
const inlineMarks = /\\([!-/:-@[-`{-~])|[*`]+|~~|==|-{3,}|<\/?[a-z][^<>\n:]*>/g

/**
 * Markdown as the page shows it, for an excerpt. Where the match is in an address, or in the name of a page that a link
 * calls otherwise, these stand behind their links.
 */
export function readableText(markdown: string, match: MatchedTerms): string {
  const terms = Object.keys(match).filter(term => match[term]?.includes('content'))
  const text = withoutMarkup(markdown, false)
  const lowerText = foldLetters(text)
  return terms.every(term => lowerText.includes(asWrittenIn(lowerText, term))) ? text : withoutMarkup(markdown, true)
}

function withoutMarkup(markdown: string, withTargets: boolean): string {
  // A page can give the addresses of its links elsewhere, by their names. Other brackets are text.
  const names = new Set(Array.from(markdown.matchAll(definitions), ([, name]) => name!.toLowerCase()))
  const readReference = (source: string, text: string, name?: string) =>
    names.has((name || text).toLowerCase()) ? text : source
  const readLink = (text: string, target: string) => (withTargets && text !== target ? `${text} (${target})` : text)
  const readLinks = (text: string) =>
    text
      .replace(links, (_, text: string, target: string) => readLink(text, target))
      .replace(wikilinks, (_, picture: string, target: string, text?: string) =>
        readLink(picture ? '' : text || target, target),
      )
      .replace(references, readReference)

  // Twice, since a picture can stand within a link.
  return readLinks(readLinks(markdown))
    .replace(columnRules, '')
    .replace(tableLines, line => line.replace(/(?<!\\)\|/g, ' '))
    .replace(lineMarks, '')
    .replace(emphasis, '$2')
    .replace(inlineMarks, '$1')
}
