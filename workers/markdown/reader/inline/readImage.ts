import type { Node } from '@tiptap/pm/model'
import { isSafeImageAddress, isVideoAddress, videoEmbedAddress, videoStartOf } from '@/shared/pageHtml/patterns'
import type { IndexedRecord } from '@/shared/bus/requests/utils'
import { EntityType } from '@/shared/constants'
import { lastSegment } from '@/shared/vaultFolder/paths'
import { isAwaited, type ConversionContext } from '../../ConversionContext'
import { decodeAddress, resolveImageLink } from '../../links/resolveImage'
import { createNode } from '../../pageNodes'

interface ImageSource {
  href: string
  text: string
  title?: string | null
}

/**
 * What `![text](address)` shows: a video, an image of the vault, another page, or an image on the web. An image file of
 * the vault that has no record yet gets one.
 */
export function readImage(source: ImageSource, context: ConversionContext): Node[] | null {
  const { href } = source
  if (!href) return null
  const video = isVideoAddress(href) ? videoEmbedAddress(href) : ''
  if (video) return [createNode('youtube', { src: video, start: videoStartOf(href) })]

  const { alt, width } = readAlt(source.text)
  const title = source.title || null
  const awaited = findAwaited(href, alt, context)
  const target = resolveImageLink(href, context, awaited?.attrs.id as string | undefined)
  if (target && 'image' in target) {
    const { name } = target.image
    const id = chooseShown(target.image, awaited, context)
    return [createNode('imageComponent', { id, alt: alt || name || null, title, width })]
  }
  if (target) {
    const { id, title: pageTitle } = target.page
    return [createNode('inlineDocumentLink', { id, title: pageTitle ?? '', oc: target.oc ?? null, preview: true })]
  }
  if (awaited && !/^\w+:/.test(href)) return [awaited]
  return isSafeImageAddress(href) ? [createNode('image', { src: href, alt, title, width })] : null
}

function findAwaited(href: string, alt: string, context: ConversionContext): Node | undefined {
  const { shown } = context
  if (!shown || shown.byId.size === 0) return undefined
  const name = nameOf(href)
  // Without a text, an image has the name of its file there.
  const isNamed = ({ attrs }: Node) => [alt, alt || name].includes(String(attrs.alt ?? ''))
  const images = [...shown.byId.values()].filter(image => isNamed(image) && isAwaited(image, context))
  if (images.length < 2) return images[0]
  // Each folder can have its "lake.png". The page shows them in the order of its text.
  const addresses = shown.listAddresses().filter(address => nameOf(address) === name)
  return images[addresses.indexOf(href)]
}

/** Pages of two devices can each have an image of one file. What the page shows already stays. */
function chooseShown(image: IndexedRecord, awaited: Node | undefined, context: ConversionContext): string {
  const { shown, storage, vaultId } = context
  if (!shown || shown.byId.has(image.id)) return image.id
  const images = storage.listByIds(vaultId, EntityType.IMAGE, [...shown.byId.keys()])
  const namesake = images.find(other => other?.filepath && other.filepath === image.filepath)
  return namesake?.id ?? ((context.spellings && awaited?.attrs.id) as string | undefined) ?? image.id
}

function nameOf(href: string): string {
  return lastSegment(decodeAddress(href), '/')
}

/** The text may end with the width in pixels: "The harbour|300". */
function readAlt(text: string): { alt: string; width: number | null } {
  const match = /^(.*)\|(\d{1,5})$/.exec(text)
  return match ? { alt: match[1]!, width: Number(match[2]) } : { alt: text, width: null }
}
