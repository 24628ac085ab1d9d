import { toPng } from '../toPng'

/** As XML: markup that was written for a page need not be a valid file. */
export function diagramAsSvg(picture: SVGSVGElement): Blob {
  return new Blob([new XMLSerializer().serializeToString(picture)], { type: 'image/svg+xml;charset=utf-8' })
}

/** In the size in which it is shown. Left to itself, a picture that fills its box would come out as a thumbnail. */
export async function diagramAsPng(picture: SVGSVGElement): Promise<Blob> {
  const { width, height } = picture.getBoundingClientRect()
  const copy = picture.cloneNode(true) as SVGSVGElement
  copy.setAttribute('width', String(Math.ceil(width)))
  copy.setAttribute('height', String(Math.ceil(height)))
  copy.style.maxWidth = ''
  // A canvas that was given the address of a blob could not be read again.
  return toPng(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(await diagramAsSvg(copy).text())}`)
}
