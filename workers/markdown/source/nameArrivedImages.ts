import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { writeImage } from '../writer/writeImage'
import { writeStoredElement } from '../writer/writeStoredElement'

/**
 * A page that was saved before the file of its image holds the image's element. That says the same as the page, and
 * would be kept for ever; but no other program shows it.
 */
export function nameArrivedImages(source: string, page: Node, context: ConversionContext): string {
  if (!source.includes('<image-component')) return source
  let named = source
  page.descendants(node => {
    if (node.type.name === 'imageComponent')
      named = named.replaceAll(writeStoredElement(node), () => writeImage(node, context))
  })
  return named
}
