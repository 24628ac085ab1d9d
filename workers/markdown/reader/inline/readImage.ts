import type { Node } from '@tiptap/pm/model'
import { createNode } from '@/shared/markdown/pageNodes'
import { isSafeImageAddress, isVideoAddress, videoEmbedAddress, videoStartOf } from '@/shared/pageHtml/patterns'
import { lastSegment } from '@/shared/vaultFolder/paths'
import { isAwaited, type ConversionContext } from '../../ConversionContext'
import { decodeAddress, resolveImageLink } from '../../links/resolveImage'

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
  // Without a text, an image has the name of its file there.
  const shownAlt = alt || lastSegment(decodeAddress(href), '/')
  const awaited = context.awaitedImages?.find(
    image => [alt, shownAlt].includes(String(image.attrs.alt ?? '')) && isAwaited(image, context),
  )
  const target = resolveImageLink(href, context, awaited?.attrs.id as string | undefined)
  if (target && 'image' in target) {
    const { id, name } = target.image
    return [createNode('imageComponent', { id, alt: alt || name || null, title, width })]
  }
  if (target) {
    const { id, title: pageTitle = '' } = target.page
    return [createNode('inlineDocumentLink', { id, title: pageTitle, oc: target.oc ?? null, preview: true })]
  }
  if (awaited && !/^\w+:/.test(href)) return [createNode('imageComponent', awaited.attrs)]
  return isSafeImageAddress(href) ? [createNode('image', { src: href, alt, title, width })] : null
}

/** The text may end with the width in pixels: "The harbour|300". */
function readAlt(text: string): { alt: string; width: number | null } {
  const match = /^(.*)\|(\d{1,5})$/.exec(text)
  return match ? { alt: match[1]!, width: Number(match[2]) } : { alt: text, width: null }
}
