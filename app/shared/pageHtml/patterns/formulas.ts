export const formulaStart = /^ {0,3}\$\$/

interface FormulaLines {
  expression: string
  /** What stands behind the formula on its last line. */
  rest: string
  /** The index of the line after it. */
  end: number
}

/** A formula between "$$" and "$$", over one line or several. */
export function readFormulaLines(lines: readonly string[], start: number): FormulaLines | null {
  if (!formulaStart.test(lines[start]!)) return null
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
  // TeX may have a "$" within a formula. That it is one is only certain when both "$$" are on lines of their own.
  const standsApart = !opening.trim() && !last.slice(0, closing).trim()
  if (!expression || (expression.includes('$') && !standsApart)) return null
  return { expression, rest: last.slice(closing + 2).trim(), end: end + 1 }
}
