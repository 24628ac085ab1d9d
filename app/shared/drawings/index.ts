import { countShapes } from './countShapes'
import { decodeDrawing, drawingsOfAddress } from './drawingBytes'
import { MOST_SHAPES } from './Groups'

const notice =
  '<svg xmlns="http://www.w3.org/2000/svg" width="310" height="24"><text y="17" font-family="sans-serif" font-size="14" fill="#888">This drawing is too large to be shown here.</text></svg>'

/**
 * Whether a drawing would hold up the window. The browser draws an SVG on the window's own thread, and cannot be stopped:
 * a few lines that repeat each other hold it up for minutes.
 */
function isTooLarge(svg: string): boolean {
  try {
    return countShapes(svg, drawingsOfAddress) > MOST_SHAPES
  } catch (error) {
    // More than can be counted, or than the search can hold.
    if (error instanceof RangeError) return true
    throw error
  }
}

/** The drawing, or a line of words in its place. */
export function drawingToShow(svg: string): string {
  return isTooLarge(svg) ? notice : svg
}

/** The same for the bytes of its file. */
export function drawingBytesToShow(bytes: Uint8Array): Uint8Array {
  return decodeDrawing(bytes).some(isTooLarge) ? new TextEncoder().encode(notice) : bytes
}

/** The same for the address of an image that holds its own bytes. */
export function imageToShow(address: string): string {
  const isShown = !drawingsOfAddress(address).some(isTooLarge)
  return isShown ? address : `data:image/svg+xml,${encodeURIComponent(notice)}`
}
