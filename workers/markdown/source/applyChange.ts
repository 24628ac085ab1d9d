import { isEqual, trim } from 'lodash-es'
import { diffLists, type Difference } from '@/shared/diffLists'

/**
 * Makes a change in lines of a file that are not spelled as the writer would do it. `before` is what the writer makes
 * of the blocks in `source`, and `after` what it makes of the changed ones. Where those two agree, the source stays.
 *
 * Example: `* __a__ word` (source), `- **a** word` (before) and `- **a** words` (after) give `* __a__ words`.
 *
 * The result may be wrong where spelling and change touch, so the caller has to read it back. With `isBehind` what is added
 * stands behind the signs that only the file has there, and not before them.
 */
export function applyChange(source: string[], before: string[], after: string[], isBehind = false): string[] {
  if (source.length !== before.length) return applyToWords(source, before, after, isBehind)
  const lines: string[][] = []
  let next = 0
  for (const { from, to, newFrom, newTo } of diffLists(before, after)) {
    const changed = after.slice(newFrom, newTo)
    lines.push(source.slice(next, from))
    const isChange = from < to && changed.length > 0
    lines.push(isChange ? applyToWords(source.slice(from, to), before.slice(from, to), changed, isBehind) : changed)
    next = to
  }
  return [...lines, source.slice(next)].flat()
}

function applyToWords(sourceLines: string[], beforeLines: string[], afterLines: string[], isBehind: boolean): string[] {
  if (isEqual(sourceLines, beforeLines)) return afterLines
  const rows = beforeLines.map((before, at) => applyToRow(sourceLines[at]!, before, afterLines[at] ?? '', isBehind))
  if (afterLines.length === rows.length && rows.every(row => row !== null)) return rows
  const [source, before, after] = [wordsOf(sourceLines), wordsOf(beforeLines), wordsOf(afterLines)]
  const changes = diffLists(before, after)
  const spellings = diffLists(before, source).filter(spelling => !changes.some(change => overlaps(spelling, change)))
  const added = changes.map(change => ({ ...change, text: after.slice(change.newFrom, change.newTo).join('') }))
  const kept = spellings.map(spelling => ({
    ...spelling,
    text: source.slice(spelling.newFrom, spelling.newTo).join(''),
  }))
  // The change may need the same sign there: "<" of an address.
  const isAdded = (edit: (typeof kept)[number]) =>
    added.some(({ from, to, text }) => isEqual([from, to, text], [edit.from, edit.to, edit.text]))
  const own = kept.filter(edit => !isAdded(edit))
  const edits = (isBehind ? [...own, ...added] : [...added, ...own]).sort(
    (one, other) => one.from - other.from || one.to - other.to,
  )

  let text = ''
  let next = 0
  for (const edit of edits) {
    text += before.slice(next, edit.from).join('') + edit.text
    next = edit.to
  }
  return (text + before.slice(next).join('')).split('\n')
}

/**
 * The same for a row of a table, cell by cell. Most editors fill the cells of a column up with blanks. A word that is added
 * uses these up: `| a    |` becomes `| a b  |`. Where there are too few, only this row grows. Null for any other line.
 */
function applyToRow(source: string, before: string, after: string, isBehind: boolean): string | null {
  if (![before, after].every(line => line.startsWith('|') && line.endsWith('|'))) return null
  const [sourceCells, beforeCells, afterCells] = [source, before.slice(1, -1), after.slice(1, -1)].map(line =>
    line.split(/(?<!\\)\|/),
  ) as [string[], string[], string[]]
  // The first and the last sign of a row can be left out.
  const start = sourceCells.length > 1 && !sourceCells[0]!.trim() ? 1 : 0
  const count = sourceCells.length - start - (sourceCells.at(-1)!.trim() ? 0 : 1)
  // A row can have fewer cells than the longest.
  const isKnown = (cell: string, at: number) => at < count || !cell.trim()
  if (count > beforeCells.length || ![beforeCells, afterCells].every(cells => cells.every(isKnown))) return null
  const changed = sourceCells
    .slice(start, start + count)
    .map((cell, at) => applyToCell(cell, unpadded(beforeCells[at]), unpadded(afterCells[at]), isBehind))
  return [...sourceCells.slice(0, start), ...changed, ...sourceCells.slice(start + count)].join('|')
}

/** A blank that may not break belongs to the words. */
function unpadded(cell = ''): string {
  return trim(cell, ' \t')
}

function applyToCell(source: string, before: string, after: string, isBehind: boolean): string {
  if (before === after) return source
  const words = unpadded(source)
  const [text = ''] = applyToWords([words], [before], [after], isBehind)
  if (!words) return ` ${text} `.padEnd(source.length)
  const [left, right] = [source.indexOf(words), source.length - source.indexOf(words) - words.length]
  const growth = text.length - words.length
  const fromRight = right > 1 ? Math.min(growth, right - 1) : 0
  // A column whose values stand at the right is filled up at the left.
  const fromLeft = left > 1 ? Math.min(growth - fromRight, left - 1) : 0
  return ' '.repeat(left - fromLeft) + text + ' '.repeat(right - fromRight)
}

function wordsOf(lines: string[]): string[] {
  return lines.join('\n').match(/[\p{L}\p{N}]+|[ \t]+|-+|[^]/gu) ?? []
}

function overlaps(one: Difference, other: Difference): boolean {
  return one.from < other.to && other.from < one.to
}
