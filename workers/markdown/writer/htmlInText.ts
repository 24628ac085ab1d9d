import { htmlTag } from '../blockStarts'
import { isReadTag } from '../reader/inline/htmlTags'

const tagPattern = /<(\/?)([A-Za-z][A-Za-z0-9-]*)(?:\s[^<>]*)?\/?>/g
const withoutEnd = ['br', 'img', 'wbr', 'hr', 'source', 'track', 'area', 'col', 'embed']

/**
 * The reader leaves HTML that a page cannot hold in the text, and it must return to the file as HTML. But a name
 * between angle brackets, as in "Landed in <commit>", would vanish in other programs. HTML closes what it opens.
 */
export function findHtmlNames(text: string): Set<string> {
  const opened = new Set<string>()
  const names = new Set(withoutEnd)
  if (!text.includes('<')) return names
  for (const [tag, slash, name = ''] of text.matchAll(tagPattern)) {
    const isWhole = tag.endsWith('/>') || (slash && opened.has(name.toLowerCase()))
    ;(isWhole ? names : opened).add(name.toLowerCase())
  }
  return names
}

export function escapeNames(text: string, htmlNames: ReadonlySet<string>): string {
  if (!text.includes('<')) return text
  return text.replace(tagPattern, (tag, _slash, name: string) => (htmlNames.has(name.toLowerCase()) ? tag : `\\${tag}`))
}

/** Every "<", save for those of HTML that the reader will not touch. */
export function escapeAngles(text: string, htmlNames: ReadonlySet<string>): string {
  return text.replace(/<(?:\/?([A-Za-z][A-Za-z0-9-]*))?/g, (opening, name: string | undefined) => {
    return name && isLeftAlone(name, htmlNames) ? opening : `\\${opening}`
  })
}

/** The tags of that HTML. A backslash in one of them would stay there. */
export function findTagsLeftAlone(text: string, htmlNames: ReadonlySet<string>): RegExpExecArray[] {
  if (!text.includes('<')) return []
  return [...text.matchAll(new RegExp(htmlTag, 'g'))].filter(([, name = '']) => isLeftAlone(name, htmlNames))
}

function isLeftAlone(name: string, htmlNames: ReadonlySet<string>): boolean {
  return htmlNames.has(name.toLowerCase()) && !isReadTag(name.toLowerCase())
}
