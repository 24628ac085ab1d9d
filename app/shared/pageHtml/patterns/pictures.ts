import { sortBy, unescape } from 'lodash-es'
import { ownWordsOf } from '../linkWords'
import { readDefinition } from './definitions'
import { findWrittenReferences, type WrittenReference } from './writtenReferences'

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

const linkBefore = /^<a(\s[^<>]*)>\s*$/i
const linkEnd = /^\s*<\/a>/i
export const imageFile = /[^]\.(?:a?png|jpe?g|gif|webp|avif|bmp|ico|svg)$/i
const wordsWithWidth = /^(.*?)\|(\d{1,5})$/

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
  return text.includes('![') || text.includes('[[') || (text.includes('<') && /<img\s/i.test(text))
}

/** `isShown` is asked about names such as `![[bay.png]]`, since `![[Plan]]` shows a page. */
export function findPictures(
  text: string,
  addresses: Addresses,
  isShown = ({ target, isPicture }: WrittenReference): boolean => isPicture && imageFile.test(target),
): Picture[] {
  if (!mayHoldPictures(text)) return []
  const written = findWrittenReferences(text)
  const links = new Map(written.map(link => [link.from, link]))
  const hrefOf = ({ by, target }: WrittenReference) =>
    by === 'label' ? addresses.get(target.trim().replace(/\s+/g, ' ').toLowerCase()) : target

  const pictures = written.flatMap((picture): Picture[] => {
    const src = (picture.by === 'name' ? isShown(picture) : picture.isPicture) ? hrefOf(picture) : undefined
    if (!src) return []
    const { from, to, tag, words = '' } = picture
    if (tag) return readImageTag(text, from, tag, src)
    const [, written = words, width] = wordsWithWidth.exec(words) ?? []
    const shown = { src, alt: picture.by === 'name' ? ownWordsOf(written) : written, ...(width && { width }) }
    const around = links.get(from - 1)
    return around?.words === text.slice(from, to) && !around.isPicture
      ? [{ ...shown, from: around.from, to: around.to, href: hrefOf(around) ?? null }]
      : [{ ...shown, from, to, href: null }]
  })
  // Words between the brackets can hold a picture themselves.
  return sortBy(pictures, 'from').filter((picture, at, all) => !(at > 0 && picture.from < all[at - 1]!.to))
}

/** An image that is written as HTML, with the link that is written around it. */
function readImageTag(text: string, from: number, tag: string, src: string): Picture[] {
  const to = from + tag.length
  const [width, height] = (['width', 'height'] as const).map(name => /^\d+/.exec(readHtmlAttribute(tag, name))?.[0])
  const picture = { src, alt: readHtmlAttribute(tag, 'alt'), width, height }
  const start = Math.max(text.lastIndexOf('<', from - 1), 0)
  const [before, end] = [linkBefore.exec(text.slice(start, from)), linkEnd.exec(text.slice(to))]
  if (!before || !end) return [{ ...picture, from, to, href: null }]
  return [{ ...picture, from: start, to: to + end[0].length, href: readHtmlAttribute(before[1]!, 'href') || null }]
}

const attributePattern = (name: string) => new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s"'>]+))`, 'i')
const attributePatterns = {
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

export interface NamedImage {
  name?: string
  ext?: string
  /** The page to which it belongs. */
  entityId?: string
}

/**
 * The image that an address means where only the names of files are known: the page's own, else the only one that is
 * called so.
 */
export function findImageByName<Named extends NamedImage>(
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
