import { htmlTag } from '@/shared/markdown/blockStarts'
import { isReadTag } from '../reader/inline/htmlTags'

const tagPattern = /<(\/?)([A-Za-z][A-Za-z0-9-]*)(?:\s[^<>]*)?\/?>/g
const withoutEnd = ['br', 'img', 'wbr', 'hr', 'source', 'track', 'area', 'col', 'embed']

/**
 * The names of the HTML elements in a text. A page holds HTML that it has no form for as text, and this has to return
 * to the file as HTML. But "Landed in <commit>" must be escaped, or other programs would not show "<commit>". That it
 * is no HTML is seen from the missing "</commit>".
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

/** Escapes every "<" but those of HTML that the reader leaves as it is. */
export function escapeAngles(text: string, htmlNames: ReadonlySet<string>): string {
  return text.replace(/<(?:\/?([A-Za-z][A-Za-z0-9-]*))?/g, (opening, name: string | undefined) => {
    return name && isLeftAlone(name, htmlNames) ? opening : `\\${opening}`
  })
}

/** The tags of HTML that the reader leaves as it is. A backslash in them would stay as well. */
export function findTagsLeftAlone(text: string, htmlNames: ReadonlySet<string>): RegExpExecArray[] {
  if (!text.includes('<')) return []
  return [...text.matchAll(new RegExp(htmlTag, 'g'))].filter(([, name = '']) => isLeftAlone(name, htmlNames))
}

function isLeftAlone(name: string, htmlNames: ReadonlySet<string>): boolean {
  return htmlNames.has(name.toLowerCase()) && !isReadTag(name.toLowerCase())
}
