import { groupBy, sortBy } from 'lodash-es'
import { diffLists } from '../../diffLists'
import { stringHash } from '../../stringHash'
import { taskElementPattern } from '../patterns'
import { alignBlocks, isSameTask } from './alignBlocks'
import {
  htmlOf,
  isBlank,
  isContainer,
  isLine,
  isTask,
  openingOf,
  partsOf,
  readElements,
  taskIdOf,
  type PageElement,
  type PageNode,
} from './elements'
import { holdsInOrder } from './holdsAdditions'
import { joinNodes } from './joinContent'
import { joinRuns } from './joinRuns'
import { findLonger, mergeElement } from './mergeBlocks'
import { mergeContent } from './mergeContent'
import { isTypedOn } from './mergeLines'
import { samePicture } from './samePicture'
import { withEachLineOnce } from './withEachLineOnce'

const idPattern = / id="([^"]*)"/

/** A list falls apart into its items, so that each finds its like by itself. */
interface Block {
  node: PageNode
  list?: PageElement
}

/** From what one knows that somebody has gone on writing in a line. "pay Ben" is no beginning of "pay rent to Ben". */
export interface Beginnings {
  /** Texts that both pages may have begun with: the day's template, and what the cloud had of one of them. */
  known?: readonly string[]
  /** What the cloud has had of the other page (`digestLines`). Another device may have joined it as it was by then. */
  formerLines?: readonly number[]
  /** One page was read from its file, perhaps in the middle of a line. Another program mirrors the folder. */
  areMirrored?: boolean
}

/**
 * The text of a day with that of another page of the day. What both say, such as the template with which they began,
 * stands there once, whichever of them has ticked it. What only one says stays at its place, ours before theirs.
 */
export function joinDays(
  content: string,
  other: string,
  { known = [], formerLines = [], areMirrored = false }: Beginnings = {},
): string {
  const begun = new Set(known.flatMap(listSayings))
  const present = new Set(listSayings(other))
  const former = new Set(formerLines)
  const isFormer = (saying: string) => former.has(stringHash(saying)) && !present.has(saying)
  const isBeginning = (line: PageNode) => areMirrored || begun.has(sayingOf(line)) || isFormer(sayingOf(line))
  return joinSides(readElements(content), readElements(other), isBeginning).map(htmlOf).join('')
}

/** Of what each line says. */
export function digestLines(html: string): number[] {
  return listSayings(html).map(saying => stringHash(saying))
}

function listSayings(html: string): string[] {
  return unfold(readElements(html)).map(({ node }) => sayingOf(lineOf(node)))
}

/** The same when the page of the day holds the other already, as that was before its last changes. */
export function takeChanges(content: string, former: string, other: string, beginnings: Beginnings = {}): string {
  const ids = pairTasks(former, content)
  const withIds = (html: string) => withTaskIds(html, ids)
  const how = { ...beginnings, known: [...(beginnings.known ?? []), former] }
  const isHeld = joinDays(content, former, how) === joinDays(content, '') || holdsLines(content, withIds(former))
  if (!isHeld) return joinDays(content, other, how)
  const [before, theirs] = [former, other].map(withIds) as [string, string]
  return withEachLineOnce(mergeContent(before, content, theirs, { haveSameLines: true }), before, [content, theirs])
}

/** A page that was made from the file of another one has ids of its own for the same tasks. It gets those of the other. */
export function withTasksOf(content: string, copy: string): string {
  return withTaskIds(copy, pairTasks(copy, content))
}

function withTaskIds(html: string, ids: ReadonlyMap<string, string>): string {
  return html.replace(taskElementPattern, task =>
    task.replace(idPattern, (_, id: string) => ` id="${ids.get(id) ?? id}"`),
  )
}

/** Somebody may have written on in them since. */
function holdsLines(content: string, former: string): boolean {
  const [blocks, formerBlocks] = [content, former].map(html => unfold(readElements(html)).map(({ node }) => node))
  const { versions } = alignBlocks(formerBlocks!, blocks!)
  return formerBlocks!.every((block, place) => isBlank(block) || isWrittenOn(block, versions[place] ?? null))
}

/** Whether all its words are there still. Where a page has a single line, any other one counts as its new version. */
function isWrittenOn(block: PageNode, version: PageNode | null): boolean {
  if (!version) return false
  const longer = findLonger(lineOf(version), lineOf(block))
  return isSameTask(block, version) ?? (longer === lineOf(version) || holdsInOrder(partsOf(version), partsOf(block)))
}

/** For the tasks of one text the ids of those with the same words in another, or in which somebody was still typing. */
function pairTasks(former: string, content: string): Map<string, string> {
  const [tasks, others] = [former, content].map(html =>
    [...html.matchAll(taskElementPattern)].map(([, attributes = '', text]) => ({
      id: idPattern.exec(attributes)?.[1] ?? '',
      text,
    })),
  ) as [{ id: string; text?: string }[], { id: string; text?: string }[]]
  const free = new Map(Object.entries(groupBy(others.reverse(), 'text')))
  const pairs = new Map<string, string>()
  const pair = (task: { id: string }, text = '') => {
    const found = free.get(text)?.pop()
    if (found) pairs.set(task.id, found.id)
  }
  for (const task of tasks) pair(task, task.text)
  for (const task of tasks.filter(({ id }) => !pairs.has(id))) {
    const { text = '' } = task
    const isSame = (other: string) => isTypedOn(other, text) || isTypedOn(text, other)
    pair(task, [...free].find(([other, left]) => left.length > 0 && isSame(other))?.[0])
  }
  return pairs
}

function joinSides(
  ours: readonly PageNode[],
  theirs: readonly PageNode[],
  isBeginning: (line: PageNode) => boolean,
): PageNode[] {
  const our = unfold(ours)
  const known = new Set(our.map(({ node }) => htmlOf(node)))
  // A task that was joined before is found by its id, since there can be others with its words.
  const their = unfold(theirs).filter(({ node }) => !taskIdOf(node) || !known.has(htmlOf(node)))
  const joined: Block[][] = []
  let [next, theirNext] = [0, 0]
  const end = { from: our.length, to: our.length, newFrom: their.length, newTo: their.length }
  const join = (our: Block, their: Block) => joinWritten(our, their, isBeginning)
  // Two empty lines have nothing in common.
  const keysOf = (blocks: Block[], side: string) => blocks.map(({ node }) => (isBlank(node) ? side : keyOf(node)))
  for (const { from, to, newFrom, newTo } of [...diffLists(keysOf(our, ''), keysOf(their, ' ')), end]) {
    for (; next < from; next++, theirNext++) joined.push(joinBlock(our[next]!, their[theirNext]!, isBeginning))
    const [own, other] = [our.slice(from, to), their.slice(newFrom, newTo)]
    const isSaid = other.some(({ node }) => !isBlank(node))
    if (!isSaid) joined.push(own)
    else joined.push(own.some(({ node }) => !isBlank(node)) ? joinRuns(own, other, join) : other)
    ;[next, theirNext] = [to, newTo]
  }
  return fold(joined.flat())
}

/** The page may hold the other one as it was some words ago, so what somebody has gone on writing stands there once. */
function joinWritten(our: Block, their: Block, isBeginning: (line: PageNode) => boolean): Block | null {
  const lines = [our.node, their.node].map(lineOf) as [PageNode, PageNode]
  const [shorter] = sortBy(lines, line => sayingOf(line).length) as [PageNode, PageNode]
  const isWritten = () => isBeginning(shorter) && (findLonger(...lines) || isWrittenInto(...lines))
  const isSame = isSameTask(our.node, their.node) ?? (samePicture(...lines) || isWritten())
  const node = isSame && joinNodes(our.node, their.node)
  return node ? { ...our, node } : null
}

/** Whether one has all words of the other, with new ones in between. */
function isWrittenInto(line: PageNode, theirLine: PageNode): boolean {
  if (typeof line === 'string' || typeof theirLine === 'string') return false
  if (!isLine(line) || openingOf(line) !== openingOf(theirLine)) return false
  const [shorter, longer] = sortBy([line, theirLine].map(partsOf), 'length') as [string[], string[]]
  return shorter.length > 1 && holdsInOrder(longer, shorter)
}

function sayingOf(line: PageNode): string {
  return partsOf(line).join(' ')
}

/** Of an item the first line. */
function lineOf(node: PageNode): PageNode {
  return isItem(node) ? (node.children[0] ?? '') : node
}

function isItem(node: PageNode): node is PageElement {
  return typeof node === 'object' && node.name === 'li'
}

/** Two blocks with the same words. */
function joinBlock(our: Block, their: Block, isBeginning: (line: PageNode) => boolean): Block[] {
  if (typeof our.node === 'string' || typeof their.node === 'string' || our.node.name !== 'li') return [our]
  const [line, ...lists] = our.node.children
  const [theirLine, ...theirLists] = their.node.children
  const joinedLine = isTask(line) && isTask(theirLine) ? joinSameTask(line, theirLine) : line!
  if (!joinedLine) return [our, their]
  return [{ ...our, node: { ...our.node, children: [joinedLine, ...joinSides(lists, theirLists, isBeginning)] } }]
}

/** Ticked or dated on either device. Null when each has given it a date of its own. */
function joinSameTask(our: PageElement, their: PageElement): PageElement | null {
  const id = our.attributes.get('id') ?? '""'
  const attributes = new Map([...our.attributes].filter(([name]) => name === 'data-type' || name === 'id'))
  const fresh = { ...our, attributes: attributes.set('completed', '"false"') }
  return mergeElement(fresh, our, { ...their, attributes: new Map(their.attributes).set('id', id) })
}

function unfold(nodes: readonly PageNode[]): Block[] {
  return nodes.flatMap((node): Block[] =>
    typeof node === 'object' && /^[uo]l$/.test(node.name)
      ? node.children.map(item => ({ node: item, list: node }))
      : [{ node }],
  )
}

function fold(blocks: readonly Block[]): PageNode[] {
  const nodes: PageNode[] = []
  let [name, items]: [string | undefined, PageNode[]] = [undefined, []]
  for (const { node, list } of blocks) {
    if (list && list.name === name) {
      items.push(node)
      continue
    }
    ;[name, items] = [list?.name, [node]]
    nodes.push(list ? { ...list, children: items } : node)
  }
  return nodes
}

/** Its words and their form. Ids are given anew on every device, and of an item the first line counts. */
function keyOf(node: PageNode): string {
  if (typeof node === 'string' || !(isLine(node) || isContainer(node))) return htmlOf(node)
  const { name } = node
  const children = name === 'li' ? node.children.slice(0, 1) : node.children
  return `<${isTask(node) ? 'task' : name}>${children.map(keyOf).join('')}`
}
