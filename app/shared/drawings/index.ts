import { countShapes, MOST_SHAPES } from './countShapes'
import { decodeDrawing, drawingOfAddress } from './drawingBytes'

const notice =
  '<svg xmlns="http://www.w3.org/2000/svg" width="310" height="24"><text y="17" font-family="sans-serif" font-size="14" fill="#888">This drawing is too large to be shown here.</text></svg>'

/**
 * The drawing, or a line of words in its place. The browser draws an SVG on the window's own thread, and cannot be
 * stopped: a few lines that repeat each other hold it up for minutes.
 */
export function drawingToShow(svg: string): string {
  try {
    return countShapes(svg, drawingOfAddress) > MOST_SHAPES ? notice : svg
  } catch (error) {
    // More than can be counted, or than the search can hold.
    if (error instanceof RangeError) return notice
    throw error
  }
}

/** The same for the bytes of its file. */
export function drawingBytesToShow(bytes: Uint8Array): Uint8Array {
  const svg = decodeDrawing(bytes)
  const shown = drawingToShow(svg)
  return shown === svg ? bytes : new TextEncoder().encode(shown)
}

/** The same for the address of an image that holds its own bytes. */
export function imageToShow(address: string): string {
  const svg = drawingOfAddress(address)
  return svg === null || drawingToShow(svg) === svg ? address : `data:image/svg+xml,${encodeURIComponent(notice)}`
}
