import { labelPatterns } from '../../labels'
import { codeIn } from './codeSpans'
import { definitionPattern } from './definitions'

export interface FoundLabel {
  label: string
  /** Of its "#" in the HTML. */
  index: number
}

const labelHere = new RegExp(labelPatterns.label.source, 'uy')

/** The labels of a page in the order of its text, repeated ones too. In code and in addresses there are none. */
export function findLabels(html: string): FoundLabel[] {
  const found: FoundLabel[] = []
  const lastOpening = lastBefore(html, '<')
  const lastClosing = lastBefore(html, '>')
  let line = { start: -1, isDefinition: false }
  // Going from "#" to "#" is many times faster than trying the pattern everywhere.
  for (let index = html.indexOf('#'); index !== -1; index = html.indexOf('#', index + 1)) {
    labelHere.lastIndex = Math.max(index - 1, 0)
    const match = labelHere.exec(html)
    const isThisOne = match && match.index + match[0].length - match[1]!.length === index
    // Behind a "<" that is not closed yet is an attribute, such as a colour. Texts have "&lt;" instead.
    if (!isThisOne || lastOpening(index) > lastClosing(index)) continue
    const start = lastClosing(index) + 1
    if (start !== line.start) line = { start, isDefinition: isDefinition(html, start) }
    if (!line.isDefinition) found.push({ label: match[1]!, index })
  }
  if (found.length === 0) return found
  const isCode = codeIn(html)
  return found.filter(({ index }) => !isCode(index))
}

/** Answers a function that finds the last such sign before an index. Ask it for indexes in ascending order. */
function lastBefore(html: string, sign: string): (index: number) => number {
  let last = -1
  let end = 0
  return index => {
    const found = html.slice(end, index).lastIndexOf(sign)
    if (found !== -1) last = end + found
    end = index
    return last
  }
}

/** Whether the line defines an address, `[install]: #install`, which holds no label. In a list it is mere text. */
function isDefinition(html: string, start: number): boolean {
  if (!html.endsWith('<p>', start) || html.endsWith('<li><p>', start)) return false
  const end = html.indexOf('<', start)
  return html.startsWith('</p>', end) && definitionPattern.test(html.slice(start, end))
}

/** The labels of a page, each once. */
export function extractLabels(html: string | null | undefined): string[] {
  return html ? [...new Set(findLabels(html).map(({ label }) => label))] : []
}
