import type { Node } from '@tiptap/pm/model'
import type { ConversionContext } from '../ConversionContext'
import { writeImage } from '../writer/writeImage'
import { writeStoredElement } from '../writer/writeStoredElement'

/**
 * Replaces `<image-component id="…">` in the text of a file by `![bay](bay.png)`, once the image has a file. Such an
 * element was written when the page was saved before its image. To us it means the same and would be kept as it is, but
 * no other program shows an image there. Tables that are HTML are written anew by themselves (`readPieces`).
 */
export function nameArrivedImages(source: string, page: Node, context: ConversionContext): string {
  if (!source.includes('<image-component')) return source
  const images: Node[] = []
  page.descendants(node => {
    if (node.type.name === 'imageComponent') images.push(node)
  })
  const nameIn = (line: string) =>
    images.reduce((named, image) => named.replaceAll(writeStoredElement(image), () => writeImage(image, context)), line)
  return source.replace(/^(?!<table>).*<image-component.*/gm, nameIn)
}
