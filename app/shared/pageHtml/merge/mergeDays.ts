import { maxBy, sumBy } from 'lodash-es'
import type { PageHtml } from '../../records'
import { plainWords } from '../plainWords'
import { htmlOf, isBlank, readElements } from './elements'
import { mergeContent } from './mergeContent'
import { listLines } from './pageLines'
import { withIdsOf } from './withIdsOf'

/**
 * Joins two pages that two devices have begun for one day, each with the day's template. What that says stands there once,
 * with what was ticked or written in it on either. All that they have added stays.
 *
 * The template may have been changed since. Of `templates`, those of now and before, it is the one that both pages show most
 * of: a line that only one shows may have been written there by hand.
 */
export function mergeDays(templates: readonly PageHtml[], older: PageHtml, other: PageHtml): PageHtml {
  const pages = [older, other].map(listWords)
  const countPages = (line: string) => pages.filter(lines => lines.some(words => words.startsWith(line))).length
  const template = maxBy(templates, text => sumBy(listWords(text), line => countPages(line) - 1)) ?? ''
  const begun = withIdsOf(older, template)
  const theirs = withIdsOf(begun, other)
  const [lines, theirLines] = [older, theirs].map(listFilled) as [string[], string[]]
  if (lines.length === 0) return other
  // Another device may have joined them before.
  return theirLines.every(line => lines.includes(line)) ? older : mergeContent(begun, older, theirs)
}

/** Headings have got their ids on each device. */
function listFilled(html: PageHtml): string[] {
  const nodes = listLines(readElements(html)).flatMap(({ node }) => (isBlank(node) ? [] : node))
  return nodes.map(node => htmlOf(node).replace(/ data-id="[^"]*"/, ''))
}

function listWords(html: PageHtml): string[] {
  return listFilled(html).map(line => plainWords(line))
}
