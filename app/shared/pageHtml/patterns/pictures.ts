import { unescape } from 'lodash-es'
import type { Image } from '../../records'
import { readDefinition } from './definitions'

/** An image within a line of text. A page keeps it as it is written: only blocks are images there. */
export interface Picture {
  /** Where it stands in the text, with the link around it. */
  from: number
  to: number
  src: string
  alt: string
  /** The picture is a link to it, as the badges of a project are. */
  href: string | null
}

/** The lines of a text that tell the addresses of others, by their name in lower case. */
export type Addresses = ReadonlyMap<string, string>

const target = String.raw`(?:\((?<address>(?:[^()\n]|\([^()\n]*\))*)\)|\[(?<name>[^[\]\n]*)\])`
const image = new RegExp(
  String.raw`<!--.*?(?:-->|$)|!\[\[(?<file>[^[\]|\n]+)(?:\|[^[\]\n]*)?\]\]|!\[(?<alt>(?:[^[\]\n]|\[[^[\]\n]*\])*)\]${target}`,
  'g',
)
const imageFile = /^\s*(.+\.(?:png|jpe?g|gif|webp|avif|bmp|svg))\s*$/i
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

export function findPictures(text: string, addresses: Addresses): Picture[] {
  if (!text.includes('![')) return []

  function addressOf({ groups: { address, name } = {} }: RegExpMatchArray, ownName: string): string | undefined {
    if (address === undefined) return addresses.get((name || ownName).trim().replace(/\s+/g, ' ').toLowerCase())
    return /^\s*<?([^\s<>]*)/.exec(address)![1]
  }

  return [...text.matchAll(image)].flatMap(match => {
    const { file, alt = '' } = match.groups!
    const src = file ? imageFile.exec(file)?.[1] : addressOf(match, alt)
    if (!src) return []
    const from = match.index
    const to = from + match[0].length
    const around = text[from - 1] === '[' ? link.exec(text.slice(to)) : null
    if (!around) return [{ from, to, src, alt, href: null }]
    return [{ from: from - 1, to: to + around[0].length, src, alt, href: addressOf(around, match[0]) ?? null }]
  })
}

/** What the pictures in the lines of a stored page are taken from. */
export function collectPictureAddresses(html: string | null | undefined): string[] {
  if (!html?.includes('![')) return []
  const lines = html.split(/<[^>]*>/).map(text => unescape(text))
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

/** A "%" that escapes nothing belongs to the name. */
export function decodePath(src: string): string {
  try {
    return decodeURIComponent(src)
  } catch {
    return src
  }
}
