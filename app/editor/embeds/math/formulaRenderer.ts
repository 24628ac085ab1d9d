import katex from 'katex'
import 'katex/dist/katex.min.css'

/** What cannot be read is shown as its source. Commands that link or load something are not trusted. */
export function renderFormula(expression: string, displayMode: boolean): string {
  return katex.renderToString(expression, {
    displayMode,
    output: 'html',
    throwOnError: false,
    errorColor: 'var(--color-danger)',
    strict: 'ignore',
    trust: false,
    maxSize: 50,
  })
}
