import { readFormulaLines } from '@/shared/pageHtml/patterns'
import { createNode } from '../pageNodes'
import { readInline, type InlineReading } from './inline/readInline'
import type { ReadBlocks } from './readBlocks'
import { toParagraphs } from './toParagraphs'

export function readMath(lines: readonly string[], start: number, reading: InlineReading): ReadBlocks | null {
  const formula = readFormulaLines(lines, start)
  if (!formula) return null
  const { expression, rest, end } = formula
  const block = createNode('blockKatex', { expression })
  return { blocks: rest ? [block, ...toParagraphs(readInline(rest, reading))] : [block], end }
}
