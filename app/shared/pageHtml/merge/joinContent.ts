import { sortBy } from 'lodash-es'
import { diffLists } from '../../diffLists'
import type { PageHtml } from '../../records'
import { countShared, isSameTask, wordsOf, type Words } from './alignBlocks'
import { htmlOf, isBlank, isContainer, isLine, partsOf, readElements, type Blocks, type PageNode } from './elements'
import { haveSameColumns } from './haveSameColumns'
import { holdsInOrder } from './holdsAdditions'
import { withEachPictureOnce, withSamePictures } from './joinPictures'
import { joinRuns } from './joinRuns'
import { joinLines, withSameTasks } from './joinTasks'
import { withEachTaskOnce } from './mergeContent'
import { samePicture } from './samePicture'
import { withSameTitles } from './withSameTitles'

/**
 * Joins two texts of one page when nobody knows from which both began. All that either has stays, and what both have
 * stands there once: what was taken out on one side only comes back.
 *
 * Example: "Call Ada today" and "Call Ada at noon" give "Call Ada today at noon".
 */
export function joinContent(givenOurs: PageHtml, givenTheirs: PageHtml): PageHtml {
  const [, ours, theirs] = withSameTitles('', givenOurs, givenTheirs)
  const pages = withSamePictures(readElements(ours), readElements(theirs))
  const [our, their] = withSameTasks(...pages)
  const joined = holdsBlocks(our, their) ? our : holdsBlocks(their, our) ? their : joinBlocks(our, their)
  return withEachTaskOnce(withEachPictureOnce(joined, pages)).map(htmlOf).join('') || '<p></p>'
}

/** In the same order, perhaps in other lines. */
function holdsBlocks(blocks: Blocks, others: Blocks): boolean {
  const [parts, wanted] = [blocks, others].map(nodes => nodes.flatMap(partsOf)) as [string[], string[]]
  return holdsInOrder(parts, wanted)
}

function joinBlocks(ours: Blocks, theirs: Blocks): PageNode[] {
  const [our, their] = [ours.map(htmlOf), theirs.map(htmlOf)]
  const known = new Set(our)
  // One side may have moved a block.
  const isNew = (block: PageNode) => isBlank(block) || !known.has(htmlOf(block))
  const joined: Blocks[] = []
  let next = 0
  for (const { from, to, newFrom, newTo } of diffLists(our, their)) {
    const inserted = theirs.slice(newFrom, newTo).filter(isNew)
    joined.push(ours.slice(next, from), joinRuns(ours.slice(from, to), inserted, joinSame))
    next = to
  }
  return [...joined, ours.slice(next)].flat()
}

function joinSame(ours: PageNode, theirs: PageNode): PageNode | null {
  return isSameBlock(ours, theirs) ? joinNodes(ours, theirs) : samePicture(ours, theirs)
}

/** Whether the shorter one has half of its words from the other, or one of them goes on where the other ends. */
function isSameBlock(block: PageNode, other: PageNode): boolean {
  const isTask = isSameTask(block, other)
  if (isTask !== null) return isTask
  const [words, otherWords] = [wordsOf(block), wordsOf(other)]
  const [shorter, longer] = sortBy([words, otherWords], ({ list }) => list.length) as [Words, Words]
  if (shorter.list.length === 0) return false
  if (countShared(shorter, longer) * 2 >= shorter.list.length) return true
  return longer.text.startsWith(shorter.text) || shorter.text.startsWith(longer.text)
}

/** Null when both have to stay. */
function joinNodes(ours: PageNode, theirs: PageNode): PageNode | null {
  if (typeof ours === 'string' || typeof theirs === 'string') return null
  if (isLine(ours) && isLine(theirs)) return joinLines(ours, theirs)
  if (!isContainer(ours) || ours.name !== theirs.name) return samePicture(ours, theirs)
  if (ours.name === 'table' && !haveSameColumns([ours, theirs])) return null
  const [our, their] = [ours.children, theirs.children]
  if (ours.name === 'tr')
    return our.length === their.length
      ? { ...ours, children: our.map((cell, at) => joinCells(cell, their[at]!)) }
      : null
  const children = joinBlocks(our, their)
  const isList = (node: PageNode) => typeof node === 'object' && /^[uo]l$/.test(node.name)
  // An item is one line and the lists below it.
  return ours.name === 'li' && !children.every((child, at) => isList(child) === at > 0) ? null : { ...ours, children }
}

function joinCells(ours: PageNode, theirs: PageNode): PageNode {
  if (typeof ours === 'string' || typeof theirs === 'string') return ours
  return isBlank(ours)
    ? { ...ours, children: theirs.children }
    : (joinNodes(ours, { ...theirs, name: ours.name }) ?? ours)
}
