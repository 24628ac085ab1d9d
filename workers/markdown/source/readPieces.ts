import type { Node } from '@tiptap/pm/model'
import { closingFenceOf, fencePattern } from '@/shared/markdown/blockStarts'
import { readSpans } from '@/shared/markdown/readBlocks'
import { isCodeIndent } from '@/shared/markdown/readIndentedCode'
import type { ConversionContext } from '../ConversionContext'
import { readingOf } from '../reader/readingOf'
import { writeHtmlTable } from '../writer/writeHtmlTable'
import { toUnits, type Unit } from './units'

/**
 * A part of the file: lines that can only be read together, with the units that they stand for. It is mostly one block
 * or one list item. Lines of text that touch each other are one piece with a unit for each line, since bold text may go
 * on from one to the next.
 */
export interface Piece {
  lines: string[]
  /** The line end of each line, "\n" or "\r\n". The last line of a file has none. */
  ends: string[]
  units: Unit[]
  /** The empty line below a list, a quote or a table, with its line end. The page has no paragraph for it. */
  separator?: { line: string; end: string }
  /**
   * Of code that is never closed and goes on to the end of the file: the line that closes it if text is added below.
   */
  missingFence?: string
  /**
   * The columns at which the text of the list items above begins; below "- a" that is 2. Other programs take a line
   * that is indented so far for a part of the item.
   */
  columnsAbove: readonly number[]
}

/** With `splitsItems` an item that is nested in another one is a piece of its own. */
export function readPieces(lines: string[], ends: string[], context: ConversionContext, splitsItems: boolean): Piece[] {
  const pieces: Piece[] = []
  for (const span of readSpans(lines, readingOf(context))) {
    const { start, end, isSeparated, columnsAbove, itemStarts = [{ line: start, isNested: false }] } = span
    const units = toUnits(span.blocks, splitsItems)
    const starts = itemStarts.filter(({ isNested }) => splitsItems || !isNested).map(({ line }) => line)
    const [block] = span.blocks
    starts.forEach((from, at) => {
      const to = starts[at + 1]
      const written = lines.slice(from, to ?? end)
      pieces.push({
        lines: block && hasFormerHtml(block, written) ? [writeHtmlTable(block, context)] : written,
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

const formerHtml = /<[a-z]+-[a-z]|<a target=|<div data-youtube|<div [^<>]*" completed=|\[!\[/

/** Former versions had tables with elements in which other programs show nothing. */
function hasFormerHtml({ type }: Node, [line = '']: string[]): boolean {
  return type.name === 'table' && line.startsWith('<table>') && formerHtml.test(line)
}

function findMissingFence({ lines: [first = '', ...rest], units, columnsAbove }: Piece): string | undefined {
  const [, indent, fence] = fencePattern.exec(first) ?? []
  if (!fence || units[0]?.node.type.name === 'paragraph' || isCodeIndent(first, columnsAbove)) return undefined
  return closingFenceOf(first).test(rest.at(-1) ?? '') ? undefined : indent + fence
}
