import type { Node } from '@tiptap/pm/model'
import { cloudPicturePath } from '@/shared/cloud/cloudPictures'
import type { ConversionContext } from '../ConversionContext'
import { nameImage, writeImage } from '../writer/writeImage'
import { writeStoredElement } from '../writer/writeStoredElement'

const unnamed = /^(?!<table>).*(?:<image-component|\/images\/).*/gm

/**
 * Replaces `<image-component id="…">` in the text of a file by `![bay](bay.png)`, once the image has a file. Such an
 * element was written when the page was saved before its image. To us it means the same and would be kept as it is, but
 * no other program shows an image there. Nor does it where an earlier version has written the cloud's address. Tables that
 * are HTML are written anew by themselves (`readPieces`).
 */
export function nameArrivedImages(source: string, page: Node, context: ConversionContext): string {
  if (source.search(unnamed) === -1) return source
  const images: Node[] = []
  page.descendants(node => {
    if (node.type.name === 'imageComponent') images.push(node)
  })
  const nameIn = (line: string) =>
    images.reduce((named, image) => {
      const address = cloudPicturePath(context.vaultId, String(image.attrs.id))
      return named
        .replaceAll(writeStoredElement(image), () => writeImage(image, context))
        .replaceAll(address, () => nameImage(image, context)?.src ?? address)
    }, line)
  return source.replace(unnamed, nameIn)
}
