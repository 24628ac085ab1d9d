export interface PageAddress {
  /** The page's path as it ends, with a leading "/" and ".md". */
  link: string
  /** What followed it, from its "#" or "|" on. */
  oc: string | undefined
}

/**
 * The pages that the text between "[[" and "]]" may mean, the likeliest first. A name may itself hold a "#", so the
 * longest one goes before a shorter one with an anchor.
 */
export function resolveWikilink(text: string): PageAddress[] {
  const trimmed = text.trim()
  // A heading of the linking page itself.
  if (trimmed.startsWith('#')) return []
  const [names = ''] = trimmed.split('|', 1)
  const anchors = [...names.matchAll(/#/g)].map(({ index }) => index)
  return [names.length, ...anchors.reverse()].flatMap(nameEnd => addressOf(trimmed, nameEnd) ?? [])
}

function addressOf(text: string, nameEnd: number): PageAddress | undefined {
  const oc = text.slice(nameEnd) || undefined
  // A lone name stands for the page that it names.
  const path = text.slice(0, nameEnd).trim() || oc?.slice(1).trim()
  if (!path) return undefined

  const file = path.endsWith('.md') ? path : `${path}.md`
  return { link: file.startsWith('/') ? file : `/${file}`, oc }
}

/** The outermost links of a line with their brackets; a link may hold others, and a name single brackets. */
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

/** "[[List [draft]]]": the first of the three belongs to the name. */
function endsWithOpenBracket(text: string): boolean {
  return /(?:^|[^[])\[[^[\]]*$/.test(text)
}
