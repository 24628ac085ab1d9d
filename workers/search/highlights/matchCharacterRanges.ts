import { foldLetters } from '@/shared/names/foldLetters'
import type { CharacterRange } from './buildHighlightSegments'

/**
 * Finds the characters of a word in a text, one after another, from `start` and no further than `endLimit`. Characters
 * that follow each other are one range.
 */
export function matchCharacterRanges(text: string, word: string, start: number, endLimit: number): CharacterRange[] {
  const lowerText = foldLetters(text)
  const ranges: CharacterRange[] = []
  let cursor = Math.max(start, 0)
  let open: CharacterRange | null = null

  for (const character of word.split('')) {
    const position = lowerText.indexOf(character, cursor)
    if (position === -1) open = null
    if (position === -1 || position > endLimit) continue
    cursor = position + 1
    // A range of a single character reaches to the next one that is found, even if others stand in between.
    if (open && (open[1] === position - 1 || open[0] === open[1])) open[1] = position
    else ranges.push((open = [position, position]))
  }
  return ranges
}
