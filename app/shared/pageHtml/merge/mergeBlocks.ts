import { diffLists } from '../../diffLists'
import { alignBlocks, wordsOf } from './alignBlocks'
import {
  htmlOf,
  isContainer,
  isLine,
  isTask,
  openingOf,
  readElements,
  type PageElement,
  type PageNode,
} from './elements'
import { joinRuns } from './joinRuns'
import { mergeLines, saysLine } from './mergeLines'
import { samePicture } from './samePicture'

type Blocks = readonly PageNode[]

/** Joins what both sides made of the blocks of a page, or of those in a list, a quote or a table. */
export function mergeBlocks(base: Blocks, ours: Blocks, theirs: Blocks, onSameWords: () => void): PageNode[] {
  const [our, their] = [alignBlocks(base, ours), alignBlocks(base, theirs)]
  return our.insertions.flatMap((inserted, place) => [
    ...joinInsertions(inserted, their.insertions[place]!),
    ...(place < base.length ? mergeBlock(base[place]!, our.versions[place]!, their.versions[place]!, onSameWords) : []),
  ])
}

/** A block that one side changed and the other removed stays. If two changes cannot be joined, both versions stay. */
function mergeBlock(
  base: PageNode,
  ours: PageNode | null,
  theirs: PageNode | null,
  onSameWords: () => void,
): PageNode[] {
  const isSame = (one: PageNode | null, other: PageNode | null) =>
    one === other || (one && htmlOf(one)) === (other && htmlOf(other))
  if (isSame(ours, base)) return theirs ? [theirs] : []
  if (isSame(theirs, base) || isSame(ours, theirs)) return ours ? [ours] : []
  if (!ours || !theirs) return [ours ?? theirs!]

  const areElements = typeof base === 'object' && typeof ours === 'object' && typeof theirs === 'object'
  const merged = areElements ? mergeElement(base, ours, theirs, onSameWords) : null
  if (!merged) {
    onSameWords()
    return [ours, theirs]
  }
  // A list is empty when each side removed the items that the other kept.
  return isContainer(merged) && !merged.children.length && !/^t[dh]$/.test(merged.name) ? [] : [merged]
}

/**
 * Null when the changes cannot be joined in one element, for example because one made a paragraph a large heading and
 * the other a small one.
 */
export function mergeElement(
  base: PageElement,
  ours: PageElement,
  theirs: PageElement,
  onSameWords = () => {},
): PageElement | null {
  const all = [base, ours, theirs]
  const name = pick(base.name, ours.name, theirs.name)
  const attributes = mergeAttributes(base, ours, theirs)
  if (!name || !attributes || new Set(all.map(kindOf)).size > 1) return null

  if (isLine(base)) {
    return {
      name,
      attributes,
      children: readElements(mergeLines(base.children, ours.children, theirs.children, onSameWords)),
    }
  }
  const children = mergeBlocks(base.children, ours.children, theirs.children, onSameWords)
  const isList = (node: PageNode) => typeof node === 'object' && kindOf(node) === 'list'
  // An item is one line and the lists below it.
  if (name === 'li' && !children.every((child, at) => isList(child) === at > 0)) return null
  return isContainer(base) || children.length <= 1 ? { name, attributes, children } : null
}

/** Elements of one kind can be joined, such as a paragraph and the heading that the other side made of it. */
function kindOf(element: PageElement): string {
  if (isLine(element) && element.name !== 'pre') return 'line'
  return /^[uo]l$/.test(element.name) ? 'list' : element.name
}

function mergeAttributes(base: PageElement, ours: PageElement, theirs: PageElement): Map<string, string> | null {
  const merged = new Map<string, string>()
  const keys = new Set([...ours.attributes.keys(), ...theirs.attributes.keys()])
  for (const key of isTask(ours) || isTask(theirs) ? new Set([...taskAttributes, ...keys]) : keys) {
    const [former = '', our = '', their = ''] = [base, ours, theirs].map(({ attributes }) => attributes.get(key))
    // If both changed the width of a column, ours counts. That is not worth a second table.
    const value = pick(former, our, their) ?? (isContainer(base) || key === 'data-id' ? our : null)
    if (value === null) return null
    if (value) merged.set(key, value)
  }
  return merged
}

/** The order in which a task's attributes are written. The patterns that find tasks need `data-type` and `id` first. */
const taskAttributes = ['data-type', 'id', 'completed', 'start', 'rrule', 'end']

/** Null when both changed it, each in its own way. */
function pick(base: string, ours: string, theirs: string): string | null {
  if (ours === base) return theirs
  return theirs === base || theirs === ours ? ours : null
}

/**
 * Joins what both sides inserted at one place. What both have stays once, and so does a line that one of them has
 * written on: "Oslo" and "Oslo in May".
 */
function joinInsertions(ours: Blocks, theirs: Blocks): Blocks {
  if (!ours.length || !theirs.length) return ours.length ? ours : theirs
  const joined: Blocks[] = []
  let next = 0
  for (const { from, to, newFrom, newTo } of diffLists(ours.map(htmlOf), theirs.map(htmlOf))) {
    joined.push(ours.slice(next, from), joinRuns(ours.slice(from, to), theirs.slice(newFrom, newTo), findLonger))
    next = to
  }
  return [...joined, ours.slice(next)].flat()
}

/** Of two lines the one that says all that the other does, or a picture that is the same. */
export function findLonger(one: PageNode, other: PageNode): PageNode | null {
  return saysAllOf(one, other) ? one : saysAllOf(other, one) ? other : samePicture(one, other)
}

function saysAllOf(longer: PageNode, shorter: PageNode): boolean {
  if (typeof longer !== 'object' || typeof shorter !== 'object' || !shorter.children.length || !isLine(longer))
    return false
  if (!wordsOf(longer).text.includes(wordsOf(shorter).text)) return false
  return openingOf(longer) === openingOf(shorter) && saysLine(longer.children, shorter.children)
}
