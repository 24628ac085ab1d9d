import { uniqBy } from 'lodash-es'
import { diffLists } from '../../diffLists'
import type { PageHtml } from '../../records'
import { htmlOf, isTask, partsOf, readElements } from './elements'
import { listLines, writeLines, type PageLine } from './pageLines'

/** An earlier text of a page, with whole lines where somebody has gone on writing in them since. */
export function withLinesGoneOn(former: PageHtml, present: PageHtml): PageHtml {
  const [lines, others] = [former, present].map(html => listLines(readElements(html))) as [PageLine[], PageLine[]]
  const longer = new Map(uniqBy(pairBegun(lines, others), ([, line]) => line))
  if (longer.size === 0) return former
  return writeLines(lines.map(line => ({ ...line, node: (longer.get(line) ?? line).node })))
    .map(htmlOf)
    .join('')
}

/** Lines in which somebody was still writing, with those that the other text has at the same place and that go on so. */
function pairBegun(lines: PageLine[], others: PageLine[]): [line: PageLine, longer: PageLine][] {
  const differences = diffLists(lines.map(saidIn), others.map(saidIn))
  return differences.flatMap(({ from, to, newFrom, newTo }) =>
    lines.slice(from, to).flatMap((line): [PageLine, PageLine][] => {
      const longer = others.slice(newFrom, newTo).find(other => stateOf(other).startsWith(stateOf(line)))
      return longer && saidIn(line) ? [[line, longer]] : []
    }),
  )
}

/** Of a link only where it leads: its page may have got another title since. */
function saidIn({ node }: PageLine): string {
  return partsOf(node)
    .map(part => part.replace(/ title="[^"]*"/, ''))
    .join(' ')
}

function stateOf(line: PageLine): string {
  const isDone = isTask(line.node) && line.node.attributes.get('completed') === '"true"'
  return `${isDone ? '[x] ' : ''}${saidIn(line)}`
}
