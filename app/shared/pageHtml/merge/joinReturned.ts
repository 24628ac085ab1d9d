import { diffLists } from '../../diffLists'
import type { PageHtml } from '../../records'
import { alignBlocks, countShared, wordsOf } from './alignBlocks'
import { htmlOf, isTask, partsOf, readElements, type PageNode } from './elements'
import { mergeContent } from './mergeContent'
import { listLines, writeLines, type PageLine } from './pageLines'

/** What is known of the texts that a page has had. */
export interface TextHistory {
  present: PageHtml
  /** Those of its versions, made on any device, and the one that the cloud has. */
  former: readonly PageHtml[]
  /** The one that its file had last, if that is still known. */
  written?: PageHtml
}

/**
 * Joins a page with a text that comes back to it, and that may be an old one: its time tells when it was copied, not when
 * it was written. What neither the page nor its former texts say comes into the page. Nothing leaves it because the text
 * lacks it, unless that has gone on from the one that was written last.
 *
 * Example: the page says "Sow" and "Harvest", and a copy from last week "Sow" and "Buy pots". If a version has "Buy pots",
 * the page stays. Else somebody wrote that into the copy, and the page gets it.
 */
export function joinReturned(text: PageHtml, { present, former, written }: TextHistory): PageHtml {
  const [lines, ours] = [text, present].map(readLines) as [PageLine[], PageLine[]]
  const known = [ours, ...former.map(readLines)]
  const said = new Set(known.flat().flatMap(statesOf))
  const begun = new Set(known.flatMap(others => pairBegun(lines, others).map(([line]) => line)))
  const news = new Set(lines.filter(line => saidIn(line) && !said.has(stateOf(line)) && !begun.has(line)))
  if (news.size === 0) return present
  if (written !== undefined && goesOn(written, text)) return mergeContent(written, present, text)

  // Lines that the page has, too, tell where the others belong.
  const held = new Set(ours.map(saidIn))
  const isShared = (line: PageLine) => held.has(saidIn(line))
  const writtenOn = new Map(pairBegun(ours, lines).map(([line, longer]) => [longer, line]))
  const common = lines.flatMap(line => (isShared(line) ? line : (writtenOn.get(line) ?? [])))
  const kept = lines.filter(line => isShared(line) || news.has(line))
  return mergeContent(write(common).replaceAll(DONE, 'completed="false"'), present, write(kept))
}

const DONE = 'completed="true"'

function write(lines: PageLine[]): PageHtml {
  return writeLines(lines).map(htmlOf).join('')
}

function readLines(html: PageHtml): PageLine[] {
  return listLines(readElements(html))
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

/** A task that is done was open before. */
function statesOf(line: PageLine): string[] {
  return [stateOf(line), saidIn(line)]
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

/** Whether each line of the former text is there still, perhaps changed. An older text lacks what was added since. */
function goesOn(former: PageHtml, text: PageHtml): boolean {
  const [lines, present] = [former, text].map(html => readLines(html).map(({ node }) => node)) as [
    PageNode[],
    PageNode[],
  ]
  const { versions } = alignBlocks(lines, present)
  return lines.every((line, at) => {
    const [words, version] = [wordsOf(line), versions[at] && wordsOf(versions[at])]
    const isLonger = version && version.list.length >= words.list.length
    return words.list.length === 0 || (isLonger && countShared(words, version) * 2 >= words.list.length)
  })
}
