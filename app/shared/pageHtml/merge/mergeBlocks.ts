import { diffLists } from '../../diffLists'
import { alignBlocks } from './alignBlocks'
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
import { holdsLine, mergeLines } from './mergeLines'

type Blocks = readonly PageNode[]

export function mergeBlocks(base: Blocks, ours: Blocks, theirs: Blocks): PageNode[] {
  const [our, their] = [alignBlocks(base, ours), alignBlocks(base, theirs)]
  return our.insertions.flatMap((inserted, place) => [
    ...joinInsertions(inserted, their.insertions[place]!),
    ...(place < base.length ? mergeBlock(base[place]!, our.versions[place]!, their.versions[place]!) : []),
  ])
}

/** A block that one side changed outlives its removal by the other, and what cannot be joined is kept twice. */
function mergeBlock(base: PageNode, ours: PageNode | null, theirs: PageNode | null): PageNode[] {
  const isSame = (one: PageNode | null, other: PageNode | null) => (one && htmlOf(one)) === (other && htmlOf(other))
  if (isSame(ours, base)) return theirs ? [theirs] : []
  if (isSame(theirs, base) || isSame(ours, theirs)) return ours ? [ours] : []
  if (!ours || !theirs) return [ours ?? theirs!]

  const areElements = typeof base === 'object' && typeof ours === 'object' && typeof theirs === 'object'
  const merged = areElements ? mergeElement(base, ours, theirs) : null
  if (!merged) return [ours, theirs]
  // Each side has taken out what the other has left.
  return isContainer(merged) && !merged.children.length && !/^t[dh]$/.test(merged.name) ? [] : [merged]
}

/** Null when one element cannot hold both changes. */
export function mergeElement(base: PageElement, ours: PageElement, theirs: PageElement): PageElement | null {
  const all = [base, ours, theirs]
  const name = pick(base.name, ours.name, theirs.name)
  const attributes = mergeAttributes(base, ours, theirs)
  if (!name || !attributes || new Set(all.map(kindOf)).size > 1) return null

  if (isLine(base)) {
    return { name, attributes, children: readElements(mergeLines(base.children, ours.children, theirs.children)) }
  }
  const children = mergeBlocks(base.children, ours.children, theirs.children)
  const isList = (node: PageNode) => typeof node === 'object' && kindOf(node) === 'list'
  // An item is one line and the lists below it.
  if (name === 'li' && !children.every((child, at) => isList(child) === at > 0)) return null
  return isContainer(base) || children.length <= 1 ? { name, attributes, children } : null
}

/** A paragraph can have become a heading, and a list another kind of list. */
function kindOf(element: PageElement): string {
  if (isLine(element) && element.name !== 'pre') return 'line'
  return /^[uo]l$/.test(element.name) ? 'list' : element.name
}

function mergeAttributes(base: PageElement, ours: PageElement, theirs: PageElement): Map<string, string> | null {
  const merged = new Map<string, string>()
  const keys = new Set([...ours.attributes.keys(), ...theirs.attributes.keys()])
  for (const key of isTask(ours) || isTask(theirs) ? new Set([...taskAttributes, ...keys]) : keys) {
    const [former = '', our = '', their = ''] = [base, ours, theirs].map(({ attributes }) => attributes.get(key))
    // Widths and ids are not worth a second copy.
    const value = pick(former, our, their) ?? (isContainer(base) || key === 'data-id' ? our : null)
    if (value === null) return null
    if (value) merged.set(key, value)
  }
  return merged
}

/** Tasks are found by the text of their element, so these keep their order. */
const taskAttributes = ['data-type', 'id', 'completed', 'start', 'rrule', 'end']

/** Null when both changed it, each in its own way. */
function pick(base: string, ours: string, theirs: string): string | null {
  if (ours === base) return theirs
  return theirs === base || theirs === ours ? ours : null
}

/** What both put in at one place. A change that has come both ways counts once. */
function joinInsertions(ours: Blocks, theirs: Blocks): PageNode[] {
  const joined: Blocks[] = []
  let next = 0
  for (const { from, to, newFrom, newTo } of diffLists(ours.map(htmlOf), theirs.map(htmlOf))) {
    const [our, their] = [ours.slice(from, to), theirs.slice(newFrom, newTo)]
    const isOursLonger = goesOnWith(our[0], their[0])
    const isTheirsLonger = !isOursLonger && goesOnWith(their[0], our[0])
    joined.push(ours.slice(next, from), our.slice(isTheirsLonger ? 1 : 0), their.slice(isOursLonger ? 1 : 0))
    next = to
  }
  return [...joined, ours.slice(next)].flat()
}

function goesOnWith(longer: PageNode | undefined, shorter: PageNode | undefined): boolean {
  if (typeof longer !== 'object' || typeof shorter !== 'object' || !shorter.children.length) return false
  return isLine(longer) && openingOf(longer) === openingOf(shorter) && holdsLine(longer.children, shorter.children)
}
