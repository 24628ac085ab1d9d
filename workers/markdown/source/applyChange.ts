import { isEqual } from 'lodash-es'
import { diffLists, type Difference } from '@/shared/diffLists'

/**
 * Makes a change in lines of a file that are not spelled as the writer would do it. `before` is what the writer makes
 * of the blocks in `source`, and `after` what it makes of the changed ones. Where those two agree, the source stays.
 *
 * Example: `* __a__ word` (source), `- **a** word` (before) and `- **a** words` (after) give `* __a__ words`.
 *
 * The result may be wrong where spelling and change touch, so the caller has to read it back.
 */
export function applyChange(source: string[], before: string[], after: string[]): string[] {
  if (source.length !== before.length) return applyToWords(source, before, after)
  const lines: string[][] = []
  let next = 0
  for (const { from, to, newFrom, newTo } of diffLists(before, after)) {
    const changed = after.slice(newFrom, newTo)
    lines.push(source.slice(next, from))
    lines.push(
      from < to && changed.length ? applyToWords(source.slice(from, to), before.slice(from, to), changed) : changed,
    )
    next = to
  }
  return [...lines, source.slice(next)].flat()
}

function applyToWords(sourceLines: string[], beforeLines: string[], afterLines: string[]): string[] {
  if (isEqual(sourceLines, beforeLines)) return afterLines
  const [source, before, after] = [wordsOf(sourceLines), wordsOf(beforeLines), wordsOf(afterLines)]
  const changes = diffLists(before, after)
  const spellings = diffLists(before, source).filter(spelling => !changes.some(change => overlaps(spelling, change)))
  const edits = [
    ...changes.map(change => ({ ...change, text: after.slice(change.newFrom, change.newTo).join('') })),
    ...spellings.map(spelling => ({ ...spelling, text: source.slice(spelling.newFrom, spelling.newTo).join('') })),
  ].sort((one, other) => one.from - other.from || one.to - other.to)

  let text = ''
  let next = 0
  for (const edit of edits) {
    text += before.slice(next, edit.from).join('') + edit.text
    next = edit.to
  }
  return (text + before.slice(next).join('')).split('\n')
}

function wordsOf(lines: string[]): string[] {
  return lines.join('\n').match(/[\p{L}\p{N}]+|[ \t]+|-+|[^]/gu) ?? []
}

function overlaps(one: Difference, other: Difference): boolean {
  return one.from < other.to && other.from < one.to
}
