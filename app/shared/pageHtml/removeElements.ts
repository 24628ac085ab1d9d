import type { PageHtml } from '../records'
import { taskElementById } from './patterns'

const listItemTag = /<li(?: [^>]*)?>|<\/li>/g

/** Takes a task out of a page. Items nested under it stay, in its place, unless they go `withNested`. */
export function removeTaskElement(content: PageHtml, taskId: string, withNested = false): PageHtml {
  const match = taskElementById(taskId).exec(content)
  if (!match) return content
  const nestedFrom = match.index + match[0].length
  const itemEnd = endOfListItem(content, nestedFrom)
  const under = withNested ? '' : content.slice(nestedFrom, itemEnd)
  const nested = under.replace(/^<([uo]l)(?: [^>]*)?>(.*)<\/\1>$/s, '$2')

  const before = content.slice(0, match.index)
  const after = content.slice(itemEnd).replace(/^<\/li>/, '')
  const isOnlyItem = !nested && /<[uo]l(?: [^>]*)?>$/.test(before) && /^<\/[uo]l>/.test(after)
  if (!isOnlyItem) return before + nested + after
  return before.replace(/<[uo]l(?: [^>]*)?>$/, '') + after.replace(/^<\/[uo]l>/, '') || '<p></p>'
}

/** Where the "</li>" stands that closes the item open at `from`. */
function endOfListItem(content: PageHtml, from: number): number {
  let depth = 0
  for (const tag of content.slice(from).matchAll(listItemTag)) {
    if (tag[0] !== '</li>') depth++
    else if (depth-- === 0) return from + tag.index
  }
  return from
}

export function removeEventElement(content: PageHtml, eventId: string): PageHtml {
  return content.replace(/<inline-event id=["']([^"'<>]*)["'][^<>]*>(?:<\/inline-event>)?/g, (element, id) =>
    id === eventId ? '' : element,
  )
}
