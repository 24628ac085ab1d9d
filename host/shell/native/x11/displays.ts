import { clamp } from 'lodash-es'

export interface Position {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}
export type DisplayBounds = Position & Size

export function nearestDisplay(displays: DisplayBounds[], { x, y }: Position): DisplayBounds {
  const distance = (display: DisplayBounds) =>
    Math.hypot(
      Math.max(display.x - x, 0, x - (display.x + display.width - 1)),
      Math.max(display.y - y, 0, y - (display.y + display.height - 1)),
    )
  return displays.reduce((nearest, display) => (distance(display) < distance(nearest) ? display : nearest))
}

/** Moves a place to another display, to the same share of its width and height. */
export function recalculatePositionToDisplay({ x, y }: Position, from: DisplayBounds, to: DisplayBounds): Position {
  return {
    x: Math.floor(to.x + ((x - from.x) * to.width) / from.width),
    y: Math.floor(to.y + ((y - from.y) * to.height) / from.height),
  }
}

/** The nearest place at which a window of this size stands within the display. */
export function fitInto(display: DisplayBounds, { width, height }: Size, { x, y }: Position): Position {
  return {
    x: clamp(x, display.x, display.x + display.width - width),
    y: clamp(y, display.y, display.y + display.height - height),
  }
}

/** A place in the middle of the display, a little above where the eyes rest. */
export function firstPosition(display: DisplayBounds, { width, height }: Size): Position {
  return {
    x: Math.floor(display.x + (display.width - width) / 2),
    y: Math.floor(display.y + (display.height - height) / 3),
  }
}
