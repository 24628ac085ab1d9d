import { diffLists } from '../../diffLists'
import { htmlOf, taskIdOf, type PageNode } from './elements'

/** What became of some blocks on one side. */
export interface Alignment {
  /** By the block's place: its new form, or null where it was taken out. */
  versions: (PageNode | null)[]
  /** What was put in before each block, and at the end. */
  insertions: PageNode[][]
}

/** How far from its place the former state of a block is looked for. */
const LOOK_AHEAD = 30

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
function isSameTask(one: PageNode, other: PageNode): boolean | null {
  const [id, otherId] = [taskIdOf(one), taskIdOf(other)]
  return id && otherId ? id === otherId : null
}

/** They share half of their words, or one begins with all of the other. */
function isSimilar(former: PageNode, block: PageNode): boolean {
  const [formerWords, words] = [wordsOf(former), wordsOf(block)]
  const known = new Set(formerWords)
  if (words.filter(word => known.has(word)).length * 2 >= Math.max(words.length, formerWords.length)) return true
  return formerWords.length > 0 && formerWords.every((word, at) => word === words[at])
}

function wordsOf(node: PageNode): string[] {
  return typeof node === 'string' ? (node.match(/\S+/g) ?? []) : node.children.flatMap(wordsOf)
}
