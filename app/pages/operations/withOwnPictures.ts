import { findImageFile } from '@/editor/embeds/image/findImageFile'
import { readStoredImage } from '@/editor/embeds/image/readStoredImage'
import type { AppServices } from '@/services'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import { changeReferences, listReferences, type Reference } from '@/shared/pageHtml/patterns'
import { readAttributes } from '@/shared/pageHtml/plainWords'
import type { Document, Image } from '@/shared/records'
import { useImageStore } from '@/store'

const picture = /<image-component(?:\s[^<>]*)?>/g
/** With the bytes in place of the name, and perhaps words or a width behind it. */
const embedded = /!\[\[(data:[^\]|]*)(?:\|([^\]]*))?\]\]/g

/**
 * Makes a page fit to leave the vault alone. Its pictures are written into its text, since they stay behind. Within a line
 * they are named by the paths of their files.
 */
export async function withOwnPictures(services: AppServices, content: string, page: Document): Promise<string> {
  const shown = new Map<string, Image>()
  for (const reference of listReferences({ content })) {
    const { by, target } = reference
    const image = by === 'id' ? useImageStore().byId(target) : isInText(reference) ? findImageFile(target, page) : null
    if (image) shown.set(target, image)
  }
  const sources = new Map<string, string>()
  for (const [target, image] of shown) {
    const source = await readStoredImage(services, image)
    if (source) sources.set(target, source)
  }

  const written = content.replace(picture, tag => {
    const { id = '', src: _src, ...attributes } = readAttributes(tag)
    const src = sources.get(id)
    if (!src) return tag
    const fields = Object.entries({ ...attributes, alt: attributes.alt || shown.get(id)!.name, src })
    return `<image-component${fields.map(([name, value]) => ` ${name}="${escapeAttribute(value ?? '')}"`).join('')}>`
  })
  return changeReferences(written, reference => (isInText(reference) ? sources.get(reference.target) : null)).replace(
    embedded,
    (_all, src: string, words: string = '') => `![${/^\d+$/.test(words) ? '|' : ''}${words}](${src})`,
  )
}

/** `[p]: bay.png` has the address of a picture elsewhere. */
function isInText({ by, place, isPicture }: Reference): boolean {
  return place === 'text' && (by === 'address' || isPicture)
}
