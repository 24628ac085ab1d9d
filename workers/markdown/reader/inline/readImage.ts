import type { Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import { isSafeImageAddress, isVideoAddress, videoEmbedAddress, videoStartOf } from '@/shared/pageHtml/patterns'
import type { ConversionContext } from '../../ConversionContext'
import { resolveImageLink } from '../../links/resolveImage'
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
  const awaited = findAwaited(alt, context)
  const target = resolveImageLink(href, context, awaited?.attrs.id as string | undefined)
  if (target && 'image' in target) {
    const { id, name } = target.image
    return [createNode('imageComponent', { id, alt: alt || name || null, title, width })]
  }
  if (target) {
    const { id, title: pageTitle } = target.page
    return [createNode('inlineDocumentLink', { id, title: pageTitle ?? '', oc: target.oc ?? null, preview: true })]
  }
  if (awaited && !/^\w+:/.test(href)) return [awaited]
  return isSafeImageAddress(href) ? [createNode('image', { src: href, alt, title, width })] : null
}

/**
 * The image of this text that the page shows and that is still to come from another device. Another program can have
 * brought its file already, and that of the page, which names it.
 */
function findAwaited(alt: string, { page, storage, vaultId }: ConversionContext): Node | undefined {
  const images: Node[] = []
  page?.descendants(node => {
    const isOfText = node.type.name === 'imageComponent' && node.attrs.alt === alt
    if (isOfText && !storage.getById(vaultId, EntityType.IMAGE, String(node.attrs.id))) images.push(node)
  })
  return images[0]
}

/** The text may end with the width in pixels: "The harbour|300". */
function readAlt(text: string): { alt: string; width: number | null } {
  const match = /^(.*)\|(\d{1,5})$/.exec(text)
  return match ? { alt: match[1]!, width: Number(match[2]) } : { alt: text, width: null }
}
