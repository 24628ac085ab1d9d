export interface PageAddress {
  /** The end of the page's path, with a leading "/": "/Work/Plan.md". */
  link: string
  /** What follows the path in the link, from its "#" or "|" on: "#Goals|the goals". */
  oc: string | undefined
}

/**
 * The pages that the text between "[[" and "]]" may mean, the likeliest first. "Bob #1" may be the page "Bob #1", or
 * else the heading "1" of the page "Bob".
 */
export function resolveWikilink(text: string): PageAddress[] {
  const trimmed = text.trim()
  // `[[#Goals]]` is a heading of the page with the link itself.
  if (trimmed.startsWith('#')) return []
  const [names = ''] = trimmed.split('|', 1)
  const anchors = [...names.matchAll(/#/g)].map(({ index }) => index)
  return [names.length, ...anchors.reverse()].flatMap(nameEnd => addressOf(trimmed, nameEnd) ?? [])
}

function addressOf(text: string, nameEnd: number): PageAddress | undefined {
  const oc = text.slice(nameEnd) || undefined
  // `[[|Plan]]` means the page "Plan".
  const path = text.slice(0, nameEnd).trim() || oc?.slice(1).trim()
  if (!path) return undefined

  const file = path.endsWith('.md') ? path : `${path}.md`
  return { link: file.startsWith('/') ? file : `/${file}`, oc }
}

/** The links of a line with their brackets. Of links within a link only the outermost is answered. */
export function extractWikilinks(text: string): string[] {
  const links: string[] = []
  let depth = 0
  let start = 0
  for (let at = 0; at < text.length - 1; at++) {
    const pair = text.slice(at, at + 2)
    if (pair === '[[') {
      if (depth++ === 0) start = at
      at++
    } else if (pair === ']]' && depth > 0) {
      if (endsWithOpenBracket(text.slice(start, at)) && text[at + 2] === ']') at++
      if (--depth === 0) links.push(text.slice(start, at + 2))
      at++
    }
  }
  return links
}

/** In "[[List [draft]]]" the first of the three last brackets belongs to the name. */
function endsWithOpenBracket(text: string): boolean {
  return /(?:^|[^[])\[[^[\]]*$/.test(text)
}
