import { unescape } from 'lodash-es'
import type { Image } from '../../records'
import { readDefinition } from './definitions'

/** An image within a line, such as `![bay](bay.png)`. A page holds it as text, since only blocks can be images. */
export interface Picture {
  /** Its indexes in the text, with the link around it. */
  from: number
  to: number
  src: string
  alt: string
  /** In pixels, where the text says so. */
  width?: string
  height?: string
  /** Where the picture leads when it is a link: `[![build](badge.svg)](https://a.org)`. */
  href: string | null
}

/** The addresses that lines such as `[photo]: bay.png` define, by their names in lower case. */
export type Addresses = ReadonlyMap<string, string>

const target = String.raw`(?:\((?<address>[^()\n]*(?:\([^()\n]*\)[^()\n]*)*)\)|\[(?<name>[^[\]\n]*)\])`
const image = new RegExp(
  String.raw`<!--.*?(?:-->|$)|<img(?<attributes>\s[^<>\n]*)>|!\[\[(?<file>[^[\]|\n]+)(?:\|[^[\]\n]*)?\]\]|!\[(?<alt>[^[\]\n]*(?:\[[^[\]\n]*\][^[\]\n]*)*)\]${target}`,
  'gim',
)
const linkBefore = /^<a(\s[^<>]*)>\s*$/i
const linkEnd = /^\s*<\/a>/i
const imageFile = /[^]\.(?:png|jpe?g|gif|webp|avif|bmp|svg)$/i
const link = new RegExp(String.raw`^\]${target}`)

export function findAddresses(lines: Iterable<string>): Addresses {
  const addresses = new Map<string, string>()
  for (const line of lines) {
    const definition = readDefinition(line)
    const name = definition?.name.toLowerCase()
    if (name && !addresses.has(name)) addresses.set(name, definition!.href)
  }
  return addresses
}

export function mayHoldPictures(text: string): boolean {
  return text.includes('![') || (text.includes('<') && /<img\s/i.test(text))
}

export function findPictures(text: string, addresses: Addresses): Picture[] {
  if (!mayHoldPictures(text)) return []

  function addressOf({ groups: { address, name } = {} }: RegExpMatchArray, ownName: string): string | undefined {
    if (address === undefined) return addresses.get((name || ownName).trim().replace(/\s+/g, ' ').toLowerCase())
    return /^\s*<?([^\s<>]*)/.exec(address)![1]
  }

  return [...text.matchAll(image)].flatMap(match => {
    const { file, alt = '', attributes } = match.groups!
    if (attributes) return readImageTag(text, match.index, match[0], attributes)
    const src = file ? imageFileOf(file) : addressOf(match, alt)
    if (!src) return []
    const from = match.index
    const to = from + match[0].length
    const around = text[from - 1] === '[' ? link.exec(text.slice(to)) : null
    if (!around) return [{ from, to, src, alt, href: null }]
    return [{ from: from - 1, to: to + around[0].length, src, alt, href: addressOf(around, match[0]) ?? null }]
  })
}

function imageFileOf(name: string): string | undefined {
  const file = name.trim()
  return imageFile.test(file) ? file : undefined
}

/** An image that is written as HTML, with the link that is written around it. */
function readImageTag(text: string, from: number, tag: string, attributes: string): Picture[] {
  const src = readHtmlAttribute(attributes, 'src')
  if (!src) return []
  const to = from + tag.length
  const [width, height] = (['width', 'height'] as const).map(
    name => /^\d+/.exec(readHtmlAttribute(attributes, name))?.[0],
  )
  const picture = { src, alt: readHtmlAttribute(attributes, 'alt'), width, height }
  const start = Math.max(text.lastIndexOf('<', from - 1), 0)
  const [before, end] = [linkBefore.exec(text.slice(start, from)), linkEnd.exec(text.slice(to))]
  if (!before || !end) return [{ ...picture, from, to, href: null }]
  return [{ ...picture, from: start, to: to + end[0].length, href: readHtmlAttribute(before[1]!, 'href') || null }]
}

const attributePattern = (name: string) => new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s"'>]+))`, 'i')
const attributePatterns = {
  src: attributePattern('src'),
  alt: attributePattern('alt'),
  width: attributePattern('width'),
  height: attributePattern('height'),
  href: attributePattern('href'),
}

function readHtmlAttribute(attributes: string, name: keyof typeof attributePatterns): string {
  const [, ...values] = attributePatterns[name].exec(attributes) ?? []
  return unescape(values.find(value => value !== undefined) ?? '').trim()
}

/** The addresses of all pictures that a stored page holds as text. */
export function collectPictureAddresses(html: string | null | undefined): string[] {
  if (!html || !/!\[|&lt;img\s/i.test(html)) return []
  const lines = html.split(/<[^<>]*>/).map(text => unescape(text))
  const addresses = findAddresses(lines)
  return lines.flatMap(line => findPictures(line, addresses)).map(({ src }) => src)
}

/**
 * The image that an address means where only the names of files are known: the page's own, else the only one that is
 * called so.
 */
export function findImageByName<Named extends Pick<Image, 'name' | 'ext'> & { entityId?: string }>(
  images: readonly Named[],
  address: string,
  pageId?: string,
): Named | undefined {
  if (/^[a-z]+:/i.test(address)) return undefined
  const file = decodePath(address).split('/').at(-1)
  const named = images.filter(({ name, ext }) => name === file || `${name}.${ext}` === file)
  return named.find(({ entityId }) => entityId && entityId === pageId) ?? (named.length === 1 ? named[0] : undefined)
}

/** In "100%.png" the "%" escapes nothing and belongs to the name. */
export function decodePath(src: string): string {
  try {
    return decodeURIComponent(src)
  } catch {
    return src
  }
}
