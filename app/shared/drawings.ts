import { unescape } from 'lodash-es'

/**
 * The browser draws an SVG on the window's own thread, and cannot be stopped: a few lines that repeat each other hold it
 * up for minutes. Large maps and charts have a tenth of this.
 */
const MOST_SHAPES = 200_000
const DEEPEST = 1000

const notice =
  '<svg xmlns="http://www.w3.org/2000/svg" width="310" height="24"><text y="17" font-family="sans-serif" font-size="14" fill="#888">This drawing is too large to be shown here.</text></svg>'

const anyTag = /<(\/?)([a-z_][\w:.-]*)(?![\w:.-])([^"'<>]*(?:(?:"[^"<]*"|'[^'<]*')[^"'<>]*)*)>/gi
const reference = /(?:href\s*=\s*["']\s*|url\(\s*(?:["']|&quot;)?)#([^"')&\s]+)/gi
const innerDrawing = /"\s*data:image\/svg\+xml([^"]*)|'\s*data:image\/svg\+xml([^']*)/gi
/** Such a name can hide elements, or what they refer to. In real drawings names stand for addresses. */
const hidingName = /<!ENTITY\s+[^\s"'>]+\s+(?:"(?:#|[^"<]*<)|'(?:#|[^'<]*<))/i

/** What is drawn together: an element with a name, and all in it that has none. */
interface Group {
  size: number
  /** Groups in it, and the names of those that it repeats. */
  parts: (Group | string)[]
  total?: number
}

/** The drawing, or a line of words in the place of one that would hold up the window. */
export function drawingToShow(svg: string): string {
  try {
    return hidingName.test(svg) || countShapes(svg) > MOST_SHAPES ? notice : svg
  } catch (error) {
    // An element with millions of attributes is more than the search can hold.
    if (error instanceof RangeError) return notice
    throw error
  }
}

/** The same for the bytes of its file. */
export function drawingBytesToShow(bytes: Uint8Array): Uint8Array {
  const svg = new TextDecoder().decode(bytes)
  const shown = drawingToShow(svg)
  return shown === svg ? bytes : new TextEncoder().encode(shown)
}

/** The same for the address of an image that holds its own bytes. */
export function imageToShow(address: string): string {
  const match = /^data:image\/svg\+xml/i.exec(address)
  if (!match) return address
  const svg = readDrawing(address.slice(match[0].length))
  return drawingToShow(svg) === svg ? address : `data:image/svg+xml,${encodeURIComponent(notice)}`
}

/** With each repetition of what is repeated. */
function countShapes(svg: string, depth = 0): number {
  if (depth > 3) return Infinity
  const whole: Group = { size: 0, parts: [] }
  const named = new Map<string, Group>()
  const open = [whole]
  let elements = 0
  for (const [tag, end, name, attributes = ''] of svg.matchAll(anyTag)) {
    if (end) {
      if (open.length > 1) open.pop()
      continue
    }
    if (++elements > MOST_SHAPES) return Infinity
    let group = open.at(-1)!
    const id = /\sid\s*=\s*["']([^"']*)/i.exec(attributes)?.[1]
    if (id !== undefined) {
      const own: Group = { size: 0, parts: [] }
      group.parts.push(own)
      group = own
      if (!named.has(id)) named.set(id, own)
    }
    // A gradient costs the same however many stops it has.
    if (!/gradient$|^stop$/i.test(name!)) group.size++
    for (const [, target] of attributes.matchAll(reference)) group.parts.push(target!)
    for (const [, ...texts] of attributes.matchAll(innerDrawing)) {
      group.size += countShapes(readDrawing(texts.find(text => text !== undefined)!), depth + 1)
    }
    if (!tag.endsWith('/>')) open.push(group)
  }
  return totalOf(whole, 0)

  function totalOf(group: Group | undefined, depth: number): number {
    if (!group) return 0
    if (group.total !== undefined) return group.total
    if (depth > DEEPEST) return Infinity
    // What repeats itself is not drawn.
    group.total = 0
    group.total = group.parts.reduce<number>(
      (total, part) => total + totalOf(typeof part === 'string' ? named.get(part) : part, depth + 1),
      group.size,
    )
    return group.total
  }
}

/** What follows the type in the address. */
function readDrawing(data: string): string {
  const [, encoding = '', text = ''] = /^([^,]*),([^]*)$/.exec(data) ?? []
  try {
    return /;base64/i.test(encoding) ? atob(text.trim()) : decodeURIComponent(unescape(text))
  } catch {
    return unescape(text)
  }
}
