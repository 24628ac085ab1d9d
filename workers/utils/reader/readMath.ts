import { createNode } from '../pageNodes'
import { readInline, type InlineReading } from './inline/readInline'
import type { ReadBlocks } from './readBlocks'
import { toParagraphs } from './toParagraphs'

/** A formula between "$$" and "$$", over one line or several. */
export function readMath(lines: readonly string[], start: number, reading: InlineReading): ReadBlocks | null {
  const opening = lines[start]!.trimStart().slice(2)
  const formula = [opening]
  let end = start
  while (!formula.at(-1)!.includes('$$')) {
    if (++end >= lines.length) return null
    formula.push(lines[end]!)
  }

  const last = formula.pop()!
  const closing = last.indexOf('$$')
  const expression = [...formula, last.slice(0, closing)].join('\n').trim()
  // On lines of their own the signs leave no doubt, and TeX has dollars in its texts.
  const standsApart = !opening.trim() && !last.slice(0, closing).trim()
  if (!expression || (expression.includes('$') && !standsApart)) return null

  const rest = last.slice(closing + 2).trim()
  const block = createNode('blockKatex', { expression })
  return { blocks: rest ? [block, ...toParagraphs(readInline(rest, reading))] : [block], end: end + 1 }
}
