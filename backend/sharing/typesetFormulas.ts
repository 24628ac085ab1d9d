import katex from 'katex'
import { escapeText } from '@/shared/pageHtml/escapeHtml'

/** While a page is typeset, nobody else is answered. In characters, of one formula and of all that is written. */
const longestFormula = 10_000
const mostWritten = 2_000_000

/** Writes the formulas of a page for the font that the reader has. What cannot be read stays as its author wrote it. */
export function typesetFormulas(): (expression: string, isBlock: boolean) => string {
  let written = 0

  return (expression, displayMode) => {
    const source = `<code>${escapeText(expression)}</code>`
    if (expression.length > longestFormula || written > mostWritten) return source
    try {
      const options = { displayMode, output: 'mathml', strict: 'ignore', trust: false, maxSize: 50 } as const
      const formula = katex.renderToString(expression, options)
      written += formula.length
      return formula
    } catch {
      // One that is nested very deeply makes the renderer itself fail.
      return source
    }
  }
}
