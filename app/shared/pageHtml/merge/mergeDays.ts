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
 * The template may have been changed since. Of `templates`, those of now and before, it is the one that the pages show most of.
 */
export function mergeDays(templates: readonly PageHtml[], older: PageHtml, other: PageHtml): PageHtml {
  const written = [older, other].flatMap(listWords)
  const isLeft = (line: string) => written.some(words => words.startsWith(line))
  const template = maxBy(templates, text => sumBy(listWords(text), line => (isLeft(line) ? 1 : -1))) ?? ''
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
