import { diff3Merge } from 'node-diff3'
import type { PageHtml } from '@/shared/records'

const tag = /<(\/?)([a-z][\w-]*)(?:"[^"]*"|'[^']*'|[^"'>])*>/gi
const voidElement = /^(?:br|hr|img|input|col|wbr)$/i
const blockElement = /<(?:p|h[1-6]|ul|ol|li|div|blockquote|pre|table|t[a-z]+)\b/i

/**
 * Joins two changes of one page that began from the same content. Where both changed the same words, both stay:
 * a person can take out what is too much, but nobody can bring back what was lost.
 */
export function mergeContent(base: PageHtml, ours: PageHtml, theirs: PageHtml): PageHtml {
  if (theirs === base || ours === theirs) return ours
  if (ours === base) return theirs
  return mergeParts(split(base), split(ours), split(theirs)).join('')
}

function mergeParts(base: string[], ours: string[], theirs: string[]): string[] {
  const regions = diff3Merge(ours, base, theirs, { excludeFalseConflicts: true })
  return regions.flatMap(({ ok, conflict }) => ok ?? mergeConflict(conflict!.o, conflict!.a, conflict!.b))
}

function mergeConflict(base: string[], ours: string[], theirs: string[]): string[] {
  const areVersionsOfSameParts = base.length === ours.length && base.length === theirs.length
  if (areVersionsOfSameParts) return base.flatMap((part, index) => mergePart(part, ours[index]!, theirs[index]!))
  return keepBoth(ours.join(''), theirs.join(''))
}

function mergePart(base: string, ours: string, theirs: string): string[] {
  if (theirs === base || ours === theirs) return [ours]
  if (ours === base) return [theirs]

  const elements = [base, ours, theirs].map(readElement)
  const [baseElement, ourElement, theirElement] = elements
  if (!baseElement || !ourElement || !theirElement) return keepBoth(ours, theirs)
  if (new Set(elements.map(element => element!.name)).size > 1) return keepBoth(ours, theirs)

  const opening = ourElement.opening === baseElement.opening ? theirElement.opening : ourElement.opening
  const inner = mergeContent(baseElement.inner, ourElement.inner, theirElement.inner)
  return [`${opening}${inner}</${ourElement.name}>`]
}

/** A change that is on its way twice, once as it was and once typed on, is one change. */
function keepBoth(ours: string, theirs: string): string[] {
  if (ours.includes(theirs)) return [ours]
  if (theirs.includes(ours)) return [theirs]
  return ours.startsWith('<') ? [ours, theirs] : [ours, ' ', theirs]
}

/** Blocks where there are any, else words and marks. The parts together are the text. */
function split(html: string): string[] {
  return blockElement.test(html) ? splitElements(html) : html.split(/(<[^>]*>|\s+)/).filter(Boolean)
}

function splitElements(html: string): string[] {
  const parts: string[] = []
  let depth = 0
  let start = 0
  const cutAt = (end: number) => {
    if (end > start) parts.push(html.slice(start, end))
    start = end
  }
  for (const match of html.matchAll(tag)) {
    const [text, closing, name] = match
    if (voidElement.test(name!) || text.endsWith('/>')) continue
    if (!closing && depth++ === 0) cutAt(match.index)
    if (closing && depth > 0 && --depth === 0) cutAt(match.index + text.length)
  }
  cutAt(html.length)
  return parts
}

function readElement(html: string): { name: string; opening: string; inner: string } | null {
  const [opening, , name] = html.match(new RegExp(tag.source, 'i')) ?? []
  const closing = `</${name}>`
  if (!opening || !name || !html.startsWith(opening) || !html.endsWith(closing)) return null
  return { name, opening, inner: html.slice(opening.length, -closing.length) }
}
