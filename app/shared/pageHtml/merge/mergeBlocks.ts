import { diffLists } from '../../diffLists'
import { wordsOf } from './alignBlocks'
import {
  htmlOf,
  isBlank,
  isContainer,
  isLine,
  isTask,
  openingOf,
  readElements,
  taskIdOf,
  type Blocks,
  type PageElement,
  type PageNode,
} from './elements'
import { haveSameColumns } from './haveSameColumns'
import { joinRuns } from './joinRuns'
import { isWithinSame, matchLines } from './matchLines'
import { mergeDiagram } from './mergeDiagram'
import { mergeLines, saysLine } from './mergeLines'
import { listLines, writeLines, type PageLine } from './pageLines'
import { Places } from './Places'
import { samePicture } from './samePicture'

export interface MergeOptions {
  /** Called when both sides have changed the same words. */
  onSameWords?: () => void
  /**
   * Both sides may have got the same new lines from elsewhere, such as another page of the day, and one may have gone on
   * with them. Otherwise "bread" and "bread rolls" are two lines of two people.
   */
  haveSameLines?: boolean
}

/** Joins what both sides made of the blocks of a page, or of those in a table or one of its cells. */
export function mergeBlocks(base: Blocks, ours: Blocks, theirs: Blocks, options: MergeOptions): PageNode[] {
  const former = listLines(base)
  const our = listLines(ours, former.length + 1)
  const their = listLines(theirs, former.length + our.length + 2)
  const matches = [matchLines(former, our), matchLines(former, their)] as const
  const places = new Places([our, their], matches)
  for (const line of new Set(matches.flatMap(({ changed }) => changed))) {
    const [ours, theirs] = matches.map(({ versions }) => versions.get(line))
    if (ours && theirs) {
      const isMovedThere = matches[1].moved.has(theirs) && !matches[0].moved.has(ours)
      const [own, other] = isMovedThere ? [theirs, ours] : [ours, theirs]
      const nodes = mergeBlock(line.node, ours.node, theirs.node, options)
      places.settle(
        own,
        other,
        nodes.map(node => ({ ...findList(node, line, own, other), node })),
      )
    } else {
      // A line that one side has changed and the other removed stays.
      const left = ours ?? theirs
      if (left && htmlOf(left.node) === htmlOf(line.node)) places.remove(left)
    }
  }
  const isSame = (line: PageLine) =>
    !matches[1].owners.has(line) && (options.haveSameLines === true || taskIdOf(line.node) !== undefined)
  return writeLines(places.list((ours, theirs) => joinInsertions(ours, theirs, isSame)))
}

/** A task stands in a list, and a heading doesn't. */
function canStand(node: PageNode, { within }: PageLine): boolean {
  const isItem = /^[uo]l$/.test(within.at(-1)?.name ?? '')
  return isItem ? typeof node === 'object' && (node.name === 'p' || isTask(node)) : !isTask(node)
}

/** The line with the lists in which it is to stand. */
function findList(node: PageNode, base: PageLine, line: PageLine, other: PageLine): PageLine {
  const chosen = isWithinSame(base, line) && !isWithinSame(base, other) ? other : line
  return [chosen, line].find(line => canStand(node, line)) ?? other
}

/** If two changes cannot be joined, both versions stay. */
function mergeBlock(base: PageNode, ours: PageNode, theirs: PageNode, options: MergeOptions): PageNode[] {
  const isSame = (one: PageNode, other: PageNode) => one === other || htmlOf(one) === htmlOf(other)
  if (isSame(ours, base)) return [theirs]
  if (isSame(theirs, base) || isSame(ours, theirs)) return [ours]
  const areElements = typeof base === 'object' && typeof ours === 'object' && typeof theirs === 'object'
  const merged = areElements ? mergeElement(base, ours, theirs, options) : null
  if (merged) return [merged]
  options.onSameWords?.()
  return [ours, theirs]
}

/**
 * Null when the changes cannot be joined in one element, for example because one made a paragraph a large heading and
 * the other a small one.
 */
export function mergeElement(
  base: PageElement,
  ours: PageElement,
  theirs: PageElement,
  options: MergeOptions = {},
): PageElement | null {
  const all = [base, ours, theirs]
  const areLines = all.every(element => isLine(element) && element.name !== 'pre')
  const name = pick(base.name, ours.name, theirs.name) ?? (areLines ? ours.name : null)
  // What is no task any more has neither tick nor date.
  const isForm = isTask(ours) === isTask(theirs)
  const attributes = isForm ? mergeAttributes(base, ours, theirs) : (ours.name === name ? ours : theirs).attributes
  if (!name || !attributes || new Set(all.map(kindOf)).size > 1) return null

  if (isLine(base)) {
    const text = mergeLines(base.children, ours.children, theirs.children, options.onSameWords)
    // What two people write into an empty line are two lines.
    const isOfBoth = isBlank(base) && [ours, theirs].every(({ children }) => children.map(htmlOf).join('') !== text)
    return isOfBoth ? null : { name, attributes, children: readElements(text) }
  }
  if (base.name === 'table' && !haveSameColumns(all)) return null
  const [former, our, their] = all.map(element => element.children) as [Blocks, Blocks, Blocks]
  const isRow = base.name === 'tr'
  if (isRow && (former.length !== our.length || former.length !== their.length)) return null
  const children = isRow
    ? former.flatMap((cell, at) => mergeBlock(cell, our[at]!, their[at]!, options))
    : mergeBlocks(former, our, their, options)
  return isContainer(base) || children.length <= 1 ? { name, attributes, children } : null
}

/** Elements of one kind can be joined, such as a paragraph and the heading that the other side made of it. */
function kindOf(element: PageElement): string {
  if (isLine(element) && element.name !== 'pre') return 'line'
  if (/^t[dh]$/.test(element.name)) return 'cell'
  return /^[uo]l$/.test(element.name) ? 'list' : element.name
}

function mergeAttributes(base: PageElement, ours: PageElement, theirs: PageElement): Map<string, string> | null {
  const merged = new Map<string, string>()
  const keys = new Set([...ours.attributes.keys(), ...theirs.attributes.keys()])
  for (const key of isTask(ours) || isTask(theirs) ? new Set([...taskAttributes, ...keys]) : keys) {
    const [former = '', our = '', their = ''] = [base, ours, theirs].map(({ attributes }) => attributes.get(key))
    // If both changed the width of a column, or made a task of a line, ours counts. That is not worth a second one.
    const isNew = key === 'id' ? !former : key === 'data-id'
    const ticked = key === 'completed' ? '"true"' : null
    const joined = key === 'expression' && base.name === 'mermaid-component' ? mergeDiagram(former, our, their) : ticked
    const value = pick(former, our, their) ?? (isContainer(base) || isNew ? our : joined)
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
function joinInsertions(
  ours: readonly PageLine[],
  theirs: readonly PageLine[],
  isSame: (their: PageLine) => boolean,
): PageLine[] {
  const joined: PageLine[][] = []
  let next = 0
  const join = (our: PageLine, their: PageLine): PageLine | null => {
    const longer = (isSame(their) ? findLonger : samePicture)(our.node, their.node)
    return longer === their.node ? their : longer ? { ...our, node: longer } : null
  }
  for (const { from, to, newFrom, newTo } of diffLists(keysOf(ours), keysOf(theirs))) {
    joined.push(ours.slice(next, from), joinRuns(ours.slice(from, to), theirs.slice(newFrom, newTo), join))
    next = to
  }
  return [...joined, ours.slice(next)].flat()
}

/** An empty line goes with the one before it. By itself it would be the same as any other. */
function keysOf(lines: readonly PageLine[]): string[] {
  let before = ''
  return lines.map(({ node }) => (before = isBlank(node) ? before + htmlOf(node) : htmlOf(node)))
}

/** Of two lines the one that says all that the other does, or a picture that is the same. */
function findLonger(one: PageNode, other: PageNode): PageNode | null {
  return saysAllOf(one, other) ? one : saysAllOf(other, one) ? other : samePicture(one, other)
}

function saysAllOf(longer: PageNode, shorter: PageNode): boolean {
  if (typeof longer !== 'object' || typeof shorter !== 'object' || !shorter.children.length || !isLine(longer))
    return false
  if (!wordsOf(longer).text.includes(wordsOf(shorter).text)) return false
  return openingOf(longer) === openingOf(shorter) && saysLine(longer.children, shorter.children)
}
