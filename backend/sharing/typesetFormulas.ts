import katex from 'katex'
import { escapeText } from '@/shared/pageHtml/escapeHtml'

/** Characters. */
const longestFormula = 10_000
/** Milliseconds for one page, since nobody else is answered meanwhile. A thousand formulas take a tenth of it. */
const longestTypesetting = 500

/** Writes the formulas of a page for the font that the reader has. What cannot be read stays as its author wrote it. */
export function typesetFormulas(): (expression: string, isBlock: boolean) => string {
  const end = performance.now() + longestTypesetting

  return (expression, displayMode) => {
    const source = `<code>${escapeText(expression)}</code>`
    if (expression.length > longestFormula || performance.now() > end) return source
    const options = { displayMode, output: 'mathml', strict: 'ignore', trust: false, maxSize: 50 } as const
    try {
      const formula = katex.renderToString(expression, options)
      // Browsers begin no new line within a formula, only the next row of a table.
      if (!formula.includes('<mspace linebreak=')) return formula
      return katex.renderToString(String.raw`\begin{gathered}${expression}\end{gathered}`, options)
    } catch {
      // One that is nested very deeply makes the renderer itself fail.
      return source
    }
  }
}
