import { readMarker, type Line } from './Line'

/** Numbered lines of the same indent, with nothing but their own text between them. */
interface Row {
  indent: number
  lines: Line[]
  last: number
  /** By how much its numbers grow, known from the second one on. */
  step: number | null
  isCounted: boolean
}

/**
 * Marks lines whose numbers are no places in a list, such as dates or results ("3. May", "12. May"). A list would number
 * them anew. In a list the numbers count on by one, or all are 1. Behind an empty line they may begin again.
 *
 * If it is known which number is `due` where they are pasted, they begin with that one or with 1.
 */
export function markOtherNumbers(lines: readonly Line[], due?: number): void {
  const open: Row[] = []
  const closeFrom = (indent: number) => {
    while (open.length && open.at(-1)!.indent >= indent) {
      const row = open.pop()!
      if (!row.isCounted) for (const line of row.lines) line.isText = true
    }
  }

  let next = due
  let isBelowGap = false
  for (const line of lines) {
    const item = readMarker(line)
    const indent = line.text.search(/\S/)
    const isGap = indent < 0
    if (item?.number != null) {
      closeFrom(indent + 1)
      const row = open.at(-1)
      if (row?.indent !== indent) {
        const isCounted = due === undefined || [1, next].includes(item.number)
        open.push({ indent, lines: [line], last: item.number, step: null, isCounted })
      } else {
        const step = item.number - row.last
        const beginsAgain = isBelowGap && item.number === 1
        const isNext = step === 1 || (step === 0 && item.number === 1)
        row.isCounted &&= beginsAgain || (isNext && (row.step ?? step) === step)
        row.step = beginsAgain ? null : step
        row.lines.push(line)
        row.last = item.number
      }
      if (open.at(-1)!.isCounted) next = item.number + 1
    } else if (!isGap && (item || indent === 0)) closeFrom(indent)
    isBelowGap = isGap
  }
  closeFrom(0)
}
