import { diffLists } from '../../diffLists'
import type { PageHtml } from '../../records'
import { countShared, isSameTask, wordsOf, type Words } from './alignBlocks'
import { htmlOf, isBlank, isContainer, isLine, isTask, readElements, type PageElement, type PageNode } from './elements'
import { mergeElement } from './mergeBlocks'
import { findTasks, withEachTaskOnce, withTasks } from './mergeContent'
import { sharedLine } from './mergeLines'

type Blocks = readonly PageNode[]

/**
 * Joins two texts of one page when nobody knows from which both began. All that either has stays, and what both have
 * stands there once: what was taken out on one side only comes back.
 *
 * Example: "Call Ada today" and "Call Ada at noon" give "Call Ada today at noon".
 */
export function joinContent(ours: PageHtml, theirs: PageHtml): PageHtml {
  const pages = [readElements(ours), readElements(theirs)] as const
  const theirTasks = findTasks(pages[1])
  const tasks = new Map<string | undefined, PageElement>()
  for (const [id, task] of findTasks(pages[0])) {
    const joined = id && theirTasks.has(id) && joinLines(task, theirTasks.get(id)!)
    if (joined) tasks.set(id, joined)
  }
  const [our, their] = pages.map(blocks => withTasks(blocks, tasks)) as [Blocks, Blocks]
  const joined = holdsAll(our, their) ? our : holdsAll(their, our) ? their : joinBlocks(our, their)
  return withEachTaskOnce(joined).map(htmlOf).join('') || '<p></p>'
}

/** In the same order, perhaps in other lines. */
function holdsAll(blocks: Blocks, others: Blocks): boolean {
  const [parts, wanted] = [blocks, others].map(nodes => nodes.flatMap(partsOf)) as [string[], string[]]
  let found = 0
  for (const part of parts) if (part === wanted[found]) found++
  return found === wanted.length
}

/** Words, and what else there is to see. */
function partsOf(node: PageNode): string[] {
  if (typeof node === 'string') return node.match(/\S+/g) ?? []
  return node.children.length > 0 ? node.children.flatMap(partsOf) : isBlank(node) ? [] : [htmlOf(node)]
}

/** In how many blocks of the other text a changed one is looked for. To look through all of a long text takes minutes. */
const LOOK_AHEAD = 500

function joinBlocks(ours: Blocks, theirs: Blocks): PageNode[] {
  const [our, their] = [ours.map(htmlOf), theirs.map(htmlOf)]
  const known = new Set(our)
  // One side may have moved a block.
  const isNew = (block: PageNode) => isBlank(block) || !known.has(htmlOf(block))
  const joined: Blocks[] = []
  let next = 0
  for (const { from, to, newFrom, newTo } of diffLists(our, their)) {
    joined.push(ours.slice(next, from))
    const inserted = theirs.slice(newFrom, newTo).filter(isNew)
    let start = 0
    for (const block of ours.slice(from, to)) {
      const place = findSame(block, inserted, start)
      const pair = place < 0 ? null : joinBlock(block, inserted[place]!)
      joined.push(pair ? [...inserted.slice(start, place), pair] : [block])
      if (pair) start = place + 1
    }
    joined.push(inserted.slice(start))
    next = to
  }
  return [...joined, ours.slice(next)].flat()
}

function findSame(block: PageNode, others: Blocks, start: number): number {
  const end = Math.min(others.length, start + LOOK_AHEAD)
  for (let at = start; at < end; at++) if (isSameBlock(block, others[at]!)) return at
  return -1
}

/** Whether the shorter one has half of its words from the other, or the other goes on where it ends. */
function isSameBlock(block: PageNode, other: PageNode): boolean {
  const isTask = isSameTask(block, other)
  if (isTask !== null) return isTask
  const [words, otherWords] = [wordsOf(block), wordsOf(other)]
  const isShorter = words.list.length <= otherWords.list.length
  return isShorter ? isPartOf(words, otherWords) : isPartOf(otherWords, words)
}

function isPartOf(words: Words, longer: Words): boolean {
  if (words.list.length === 0) return false
  return countShared(words, longer) * 2 >= words.list.length || longer.text.startsWith(words.text)
}

/** Null when both have to stay. */
function joinBlock(ours: PageNode, theirs: PageNode): PageNode | null {
  if (typeof ours === 'string' || typeof theirs === 'string') return null
  if (isLine(ours) && isLine(theirs)) return joinLines(ours, theirs)
  if (!isContainer(ours) || ours.name !== theirs.name) return null
  const children = joinBlocks(ours.children, theirs.children)
  const isList = (node: PageNode) => typeof node === 'object' && /^[uo]l$/.test(node.name)
  // An item is one line and the lists below it.
  return ours.name === 'li' && !children.every((child, at) => isList(child) === at > 0) ? null : { ...ours, children }
}

/** Our line's form counts, but a task that either has ticked is done. */
function joinLines(ours: PageElement, theirs: PageElement): PageElement | null {
  const attributes = new Map(theirs.attributes)
  if (isTask(theirs)) attributes.set('completed', '"false"')
  return mergeElement({ ...theirs, attributes, children: sharedLine(ours.children, theirs.children) }, ours, theirs)
}
