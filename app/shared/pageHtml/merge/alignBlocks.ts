import { diffLists } from '../../diffLists'
import { htmlOf, isBlank, taskIdOf, type PageElement, type PageNode } from './elements'

/** What one side made of the blocks of the former page (`base`). */
export interface Alignment {
  /** For each block of `base` its new version, or null where it was removed. */
  versions: (PageNode | null)[]
  /** For each block of `base` what was inserted before it, and at last what was inserted at the end. */
  insertions: PageNode[][]
}

/** In how many blocks of `base` the former version of a changed block is looked for. */
const LOOK_AHEAD = 30

/**
 * Finds out which block of `side` is which of `base`.
 *
 * Example: "Rome" and "Paris" became "Rome in May", "Oslo" and "Paris". Then "Rome in May" is the new version of
 * "Rome", and "Oslo" was inserted before "Paris".
 */
export function alignBlocks(base: readonly PageNode[], side: readonly PageNode[]): Alignment {
  const versions: (PageNode | null)[] = [...base]
  const insertions: PageNode[][] = Array.from({ length: base.length + 1 }, () => [])
  for (const { from, to, newFrom, newTo } of diffLists(base.map(htmlOf), side.map(htmlOf))) {
    versions.fill(null, from, to)
    const isOnlyBlock = to - from === 1 && newTo - newFrom === 1
    let next = from
    for (const block of side.slice(newFrom, newTo)) {
      const near = base.slice(next, Math.min(to, next + LOOK_AHEAD))
      const found = near.findIndex(former => isSameTask(former, block) ?? (isOnlyBlock || isSimilar(former, block)))
      if (found < 0) insertions[next]!.push(block)
      else versions[next + found] = block
      next += found + 1
    }
  }
  return { versions, insertions }
}

/** Null unless both are tasks. */
export function isSameTask(one: PageNode, other: PageNode): boolean | null {
  const [id, otherId] = [taskIdOf(one), taskIdOf(other)]
  return id && otherId ? id === otherId : null
}

/**
 * Whether they share half of their words, or the new one has all of the former, or begins like it, perhaps within a word.
 * So is what a line was broken into: one of the parts has half of it.
 */
function isSimilar(former: PageNode, block: PageNode): boolean {
  if (hasSameCells(former, block)) return true
  const [before, after] = [wordsOf(former), wordsOf(block)]
  if (countShared(after, before) * 2 >= Math.max(before.list.length, after.list.length)) return true
  // A single word can stand in many lines.
  if (before.known.size > 1 && holdsWords(after, before)) return true
  if (before.list.length > 2 && 2 * countOuter(before.text, after.text) + 1 >= before.text.length) return true
  return before.list.length > 0 && after.text.startsWith(before.text)
}

/** Whether a table was filled that was empty, or a row of one still has half of its cells. */
function hasSameCells(former: PageNode, block: PageNode): boolean {
  if (typeof former !== 'object' || typeof block !== 'object' || former.name !== block.name) return false
  if (former.name === 'table') return isBlank(former)
  if (former.name !== 'tr') return false
  const filled = former.children.map(htmlOf).filter((_cell, at) => !isBlank(former.children[at]!))
  const present = new Set(block.children.map(htmlOf))
  return filled.filter(cell => present.has(cell)).length * 2 >= filled.length
}

/** How many letters they share from their beginning, or from their end if those are more. */
function countOuter(text: string, other: string): number {
  const shorter = Math.min(text.length, other.length)
  let [start, end] = [0, 0]
  while (start < shorter && text[start] === other[start]) start++
  while (end < shorter && text.at(-1 - end) === other.at(-1 - end)) end++
  return Math.max(start, end)
}

/** One of the words may have been written on. */
function holdsWords(words: Words, former: Words): boolean {
  const missing = former.list.length - countShared(former, words)
  const begun = missing === 1 ? former.list.find(word => !words.known.has(word))! : ''
  return missing === 0 || (/\p{L}{3}/u.test(begun) && words.list.some(word => word.startsWith(begun)))
}

export interface Words {
  list: readonly string[]
  known: ReadonlySet<string>
  text: string
}

const readBefore = new WeakMap<PageElement, Words>()

/** They are compared with those of many other blocks. */
export function wordsOf(node: PageNode): Words {
  const known = typeof node === 'object' ? readBefore.get(node) : undefined
  if (known) return known
  const list = collectWords(node)
  const words = { list, known: new Set(list), text: list.join(' ') }
  if (typeof node === 'object') readBefore.set(node, words)
  return words
}

function collectWords(node: PageNode, words: string[] = []): string[] {
  if (typeof node === 'string') for (const word of node.match(/\S+/g) ?? []) words.push(word)
  else for (const child of node.children) collectWords(child, words)
  return words
}

/** How many of the words the others have too. */
export function countShared({ list }: Words, { known }: Words): number {
  let count = 0
  for (const word of list) if (known.has(word)) count++
  return count
}
