import { sortBy, sumBy, uniqBy } from 'lodash-es'
import { createId } from '../../createId'
import { diffLists } from '../../diffLists'
import type { PageHtml } from '../../records'
import { alignBlocks, countShared, wordsOf } from './alignBlocks'
import { htmlOf, isTask, partsOf, readElements, taskIdOf, type PageNode } from './elements'
import { holdsInOrder } from './holdsAdditions'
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
  if (written !== undefined && goesOn(written, text) && isNearest(written, former, text))
    return mergeContent(written, present, text)

  // Lines that the page has, too, tell where the others belong.
  const held = new Set(ours.map(saidIn))
  const isShared = (line: PageLine) => held.has(saidIn(line))
  // So does what new lines were before. Of several such texts the longest is the last one.
  const pairs = known.toReversed().flatMap(others => pairBegun(others, lines, saysNearlyThat))
  const writtenOn = new Map(sortBy(pairs, ([line]) => saidIn(line).length).map(([line, longer]) => [longer, line]))
  const told = lines.filter(line => isShared(line) || news.has(line))
  const common = told.flatMap(line => (isShared(line) ? line : (writtenOn.get(line) ?? [])))
  const kept = told.map(line => (isShared(line) || writtenOn.has(line) ? line : withOwnId(line, ours)))
  return mergeContent(write(common).replaceAll(DONE, 'completed="false"'), present, write(kept))
}

/** A new task has got the id of one of ours if it stands at the place of that. */
function withOwnId(line: PageLine, ours: PageLine[]): PageLine {
  const { node } = line
  const id = taskIdOf(node)
  if (!isTask(node) || !id || node.attributes.has('rrule') || !ours.some(own => taskIdOf(own.node) === id)) return line
  return { ...line, node: { ...node, attributes: new Map(node.attributes).set('id', `"${createId()}"`) } }
}

/** An earlier text of a page, with whole lines where somebody has gone on writing in them since. */
export function withLinesGoneOn(former: PageHtml, present: PageHtml): PageHtml {
  const lines = readLines(former)
  const longer = new Map(uniqBy(pairBegun(lines, readLines(present)), ([, line]) => line))
  return longer.size > 0 ? write(lines.map(line => ({ ...line, node: (longer.get(line) ?? line).node }))) : former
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

const states = new WeakMap<PageLine, string>()

/** Each is compared with many others. */
function stateOf(line: PageLine): string {
  const known = states.get(line)
  if (known !== undefined) return known
  const isDone = isTask(line.node) && line.node.attributes.get('completed') === '"true"'
  const state = `${isDone ? '[x] ' : ''}${saidIn(line)}`
  states.set(line, state)
  return state
}

/** A task that is done was open before. */
function statesOf(line: PageLine): string[] {
  return [stateOf(line), saidIn(line)]
}

/** Lines in which somebody was still writing, with those that the other text has at the same place and that go on so. */
function pairBegun(
  lines: PageLine[],
  others: PageLine[],
  goesOnFrom = beginsWith,
): [line: PageLine, longer: PageLine][] {
  const differences = diffLists(lines.map(saidIn), others.map(saidIn))
  return differences.flatMap(({ from, to, newFrom, newTo }) =>
    lines.slice(from, to).flatMap((line): [PageLine, PageLine][] => {
      const longer = others.slice(newFrom, newTo).find(other => goesOnFrom(other, line))
      return longer && saidIn(line) ? [[line, longer]] : []
    }),
  )
}

function beginsWith(longer: PageLine, line: PageLine): boolean {
  return stateOf(longer).startsWith(stateOf(line))
}

/** Whether it has all words of the other line in their order, and few more, so that nothing is lost with that. */
function saysNearlyThat(longer: PageLine, line: PageLine): boolean {
  const [text, wanted] = [longer, line].map(stateOf) as [string, string]
  if (text.startsWith(wanted)) return true
  if (text.length < wanted.length || text.length > 2 * wanted.length) return false
  return holdsInOrder(text.split(' '), wanted.split(' '))
}

/** Whether no other text that the page has had is more like it. */
function isNearest(written: PageHtml, former: readonly PageHtml[], text: PageHtml): boolean {
  const words = (html: PageHtml) => readLines(html).flatMap(({ node }) => partsOf(node))
  const present = words(text)
  const countChanges = (html: PageHtml) =>
    sumBy(diffLists(words(html), present), ({ from, to, newFrom, newTo }) => to - from + newTo - newFrom)
  const changes = countChanges(written)
  return former.every(other => countChanges(other) >= changes)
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
