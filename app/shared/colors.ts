import { HASH_COLORS } from './constants'
import { stringHash } from './stringHash'

interface Rgb {
  r: number
  g: number
  b: number
}

/** Always the same colour for the same text; the empty text has none. */
export function colorFromString(text: string): string | undefined {
  return HASH_COLORS[stringHash(text) % HASH_COLORS.length]
}

/** Of six hex digits, with or without "#"; null for any other text. */
export function hexToRgb(color: string): Rgb | null {
  const match = /^#?([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color)
  if (!match) return null
  const [r = 0, g = 0, b = 0] = match.slice(1).map(pair => parseInt(pair, 16))
  return { r, g, b }
}

/** The first colour's share is `weight`, from 0 to 1. */
export function mixRgb(first: Rgb, second: Rgb, weight: number): Rgb {
  const mix = (channel: keyof Rgb) => (1 - weight) * second[channel] + weight * first[channel]
  return { r: mix('r'), g: mix('g'), b: mix('b') }
}
