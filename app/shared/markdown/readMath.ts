import { readFormulaLines } from '../pageHtml/patterns'
import { createNode } from './pageNodes'
import type { BlockReading } from './BlockReading'
import type { ReadBlocks } from './readBlocks'
import { toParagraphs } from './toParagraphs'

export function readMath(lines: readonly string[], start: number, reading: BlockReading): ReadBlocks | null {
  const formula = readFormulaLines(lines, start)
  if (!formula) return null
  const { expression, rest, end } = formula
  const block = createNode('blockKatex', { expression })
  return { blocks: rest ? [block, ...toParagraphs(reading.readText(rest, 'page'))] : [block], end }
}
