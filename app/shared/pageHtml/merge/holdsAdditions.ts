import { diffLists } from '../../diffLists'
import type { PageHtml } from '../../records'
import { alignBlocks } from './alignBlocks'
import { isContainer, partsOf, readElements, type PageNode } from './elements'

/**
 * Whether a page holds all that somebody had added to `base` in `former`, in the same lines. Then others have gone on from
 * there, whatever they have written around it.
 */
export function holdsAdditions(page: PageHtml, base: PageHtml, former: PageHtml): boolean {
  const [present, before, after] = [page, base, former].map(html => linesOf(readElements(html))) as [
    PageNode[],
    PageNode[],
    PageNode[],
  ]
  const origins = new Map(alignBlocks(before, after).versions.map((version, place) => [version, before[place]]))
  const { versions } = alignBlocks(after, present)
  const changed = after.flatMap((line, place) => {
    const origin = origins.get(line) ?? ''
    const added = diffLists(partsOf(origin), partsOf(line)).filter(({ newFrom, newTo }) => newFrom < newTo)
    return added.length > 0 ? { line, added, version: versions[place] } : []
  })
  return (
    changed.length > 0 &&
    changed.every(({ line, added, version }) => {
      const removed = diffLists(partsOf(line), partsOf(version ?? '')).filter(({ from, to }) => from < to)
      return !added.some(({ newFrom, newTo }) => removed.some(({ from, to }) => from < newTo && newFrom < to))
    })
  )
}

function linesOf(nodes: readonly PageNode[]): PageNode[] {
  return nodes.flatMap(node => (typeof node === 'object' && isContainer(node) ? linesOf(node.children) : node))
}
