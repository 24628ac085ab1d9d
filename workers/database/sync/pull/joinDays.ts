import { htmlOf, isContainer, readElements, type PageNode } from '@/shared/pageHtml/merge/elements'

/**
 * The text of a day with that of another page of the day behind it. Both began with the same template, which stands there
 * once: its tasks only have other ids on every device.
 */
export function joinDays(content: string, other: string): string {
  const rest = withoutCommonStart(readElements(content), readElements(other))
  return content + rest.map(htmlOf).join('')
}

function withoutCommonStart(ours: readonly PageNode[], theirs: readonly PageNode[]): readonly PageNode[] {
  const start = theirs.findIndex((node, index) => !ours[index] || withoutIds(ours[index]) !== withoutIds(node))
  if (start < 0) return []
  const [our, their] = [ours[start], theirs[start]!]
  // A list that one of them has gone on with.
  const areLists =
    typeof our === 'object' &&
    typeof their === 'object' &&
    isContainer(our) &&
    our.name === their.name &&
    our.name !== 'li'
  if (!areLists) return theirs.slice(start)
  const children = withoutCommonStart(our.children, their.children)
  return [...(children.length > 0 ? [{ ...their, children }] : []), ...theirs.slice(start + 1)]
}

function withoutIds(node: PageNode): string {
  return htmlOf(node).replace(/(data-type="taskItemContent") id="[^"]*"/g, '$1')
}
