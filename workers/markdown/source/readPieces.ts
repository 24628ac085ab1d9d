import { closingFenceOf, fencePattern } from '../blockStarts'
import type { ConversionContext } from '../ConversionContext'
import { readSpans } from '../reader/readBlocks'
import { isCodeIndent } from '../reader/readIndentedCode'
import { toUnits, type Unit } from './units'

/** Lines of a file that can only be read together, with what they stand for. */
export interface Piece {
  lines: string[]
  /** What ends each of the lines; nothing ends the last of a file. */
  ends: string[]
  units: Unit[]
  /** The empty line behind a list, a quote and their like, with its end. It is no paragraph. */
  separator?: { line: string; end: string }
  /** Code may go on to the end of the file. It needs this line when something is to follow. */
  missingFence?: string
  /** Where the text of the list items above begins. What is indented so far belongs to them, for other programs. */
  columnsAbove: readonly number[]
}

export function readPieces(lines: string[], ends: string[], context: ConversionContext, splitsItems: boolean): Piece[] {
  const pieces: Piece[] = []
  for (const span of readSpans(lines, { place: 'page', context, taskIds: new Set() })) {
    const { start, end, isSeparated, columnsAbove, itemStarts = [{ line: start, isNested: false }] } = span
    const units = toUnits(span.blocks, splitsItems)
    const starts = itemStarts.filter(({ isNested }) => splitsItems || !isNested).map(({ line }) => line)
    starts.forEach((from, at) => {
      const to = starts[at + 1]
      pieces.push({
        lines: lines.slice(from, to ?? end),
        ends: ends.slice(from, to ?? end),
        units: units.slice(at, to === undefined ? undefined : at + 1),
        columnsAbove,
      })
    })
    if (isSeparated) pieces.at(-1)!.separator = { line: lines[end]!, end: ends[end]! }
  }
  const last = pieces.at(-1)
  if (last) last.missingFence = findMissingFence(last)
  return pieces
}

function findMissingFence({ lines: [first = '', ...rest], units }: Piece): string | undefined {
  const [, indent, fence] = fencePattern.exec(first) ?? []
  if (!fence || units[0]?.node.type.name === 'paragraph' || isCodeIndent(first, [])) return undefined
  return closingFenceOf(first).test(rest.at(-1) ?? '') ? undefined : indent + fence
}
