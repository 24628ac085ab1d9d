import { resolveWikilink } from '@/shared/pageHtml/patterns'

/**
 * What the text behind a typed "[[" is: a name that may go on, a link that was closed by "]]", or mere text, as in
 * "if [[ -f .env ]]" or "[[1, 2], [3, 4]]".
 */
export type TypedLink = { state: 'open' | 'text' } | { state: 'closed'; name: string }

export function readTypedLink(typed: string): TypedLink {
  if (/^[\s:]/.test(typed)) return { state: 'text' }
  let depth = 0
  for (const { 0: bracket, index } of typed.matchAll(/[[\]]/g)) {
    depth += bracket === '[' ? 1 : -1
    if (depth >= 0) continue
    const rest = typed.slice(index + 1)
    if (!rest) return { state: 'open' }
    const name = typed.slice(0, index)
    return rest === ']' && /\S$/.test(name) ? { state: 'closed', name } : { state: 'text' }
  }
  return { state: 'open' }
}

/** The name of a page, and what the link says besides: "#Costs", "|my plan". */
interface LinkedName {
  name: string
  oc: string | null
}

/** The pages that the typed text may mean, the likeliest first, as when a file is read. */
export function namesIn(typed: string): LinkedName[] {
  return resolveWikilink(typed).map(({ link, oc = null }) => ({ name: link.slice(1, -'.md'.length), oc }))
}

/** What a new page is called. A "#" between two letters begins the name of a heading; "C# notes" is one name. */
export function newNameIn(typed: string): LinkedName {
  const end = typed.search(/(?<=\S)#(?=\S)|\|/)
  return end < 0 ? { name: typed.trim(), oc: null } : { name: typed.slice(0, end).trim(), oc: typed.slice(end) }
}
