export interface PageAddress {
  /** The page's path as it ends, with a leading "/" and ".md". */
  link: string
  /** What followed it, from its "#" or "|" on. */
  oc: string | undefined
}

/** Reads what stands between "[[" and "]]". */
export function resolveWikilink(text: string): PageAddress | undefined {
  const trimmed = text.trim()
  const suffixStart = trimmed.search(/[#|]/)
  const oc = suffixStart < 0 ? undefined : trimmed.slice(suffixStart)
  // A lone anchor or a lone name stands for the page that it names.
  const path = (suffixStart < 0 ? trimmed : trimmed.slice(0, suffixStart)).trim() || oc?.slice(1).trim()
  if (!path) return undefined

  const file = path.endsWith('.md') ? path : `${path}.md`
  return { link: file.startsWith('/') ? file : `/${file}`, oc }
}

/** The outermost links of a line with their brackets; a link may hold others. */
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
      if (--depth === 0) links.push(text.slice(start, at + 2))
      at++
    }
  }
  return links
}
