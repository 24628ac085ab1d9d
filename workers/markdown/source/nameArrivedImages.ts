import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { writeImage } from '../writer/writeImage'
import { writeStoredElement } from '../writer/writeStoredElement'

/**
 * Replaces `<image-component id="…">` in the text of a file by `![bay](bay.png)`, once the image has a file. Such an
 * element was written when the page was saved before its image. To us it means the same and would be kept as it is, but
 * no other program shows an image there.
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
