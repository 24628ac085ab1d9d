import type { PageHtml } from '../../records'
import { htmlOf, isBlank, readElements } from './elements'
import { mergeContent } from './mergeContent'
import { listLines } from './pageLines'
import { withIdsOf } from './withIdsOf'

/**
 * Joins two pages that two devices have begun for one day, each with the day's template. What that says stands there once,
 * with what was ticked or written in it on either. All that they have added stays.
 */
export function mergeDays(template: PageHtml, older: PageHtml, other: PageHtml): PageHtml {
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
