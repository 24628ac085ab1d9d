import { toPng } from '../toPng'

/** Written as XML. The HTML of the window would not always be a valid SVG file. */
export function diagramAsSvg(picture: SVGSVGElement): Blob {
  return new Blob([new XMLSerializer().serializeToString(picture)], { type: 'image/svg+xml;charset=utf-8' })
}

/** Saved in the size in which it is shown. Without a size of its own the picture would become tiny. */
export async function diagramAsPng(picture: SVGSVGElement): Promise<Blob> {
  const { width, height } = picture.getBoundingClientRect()
  const copy = picture.cloneNode(true) as SVGSVGElement
  copy.setAttribute('width', String(Math.ceil(width)))
  copy.setAttribute('height', String(Math.ceil(height)))
  copy.style.maxWidth = ''
  // With the address of a blob, the browser would not let us read the canvas.
  return toPng(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(await diagramAsSvg(copy).text())}`)
}
