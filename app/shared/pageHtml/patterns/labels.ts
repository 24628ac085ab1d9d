import { labelPatterns } from '../../labels'
import { codeIn } from './codeSpans'
import { definitionPattern } from './definitions'

export interface FoundLabel {
  label: string
  /** Where its "#" stands. */
  index: number
}

const labelHere = new RegExp(labelPatterns.label.source, 'y')

/** The labels of a page in the order of its text, repeated ones too. In code and in addresses there are none. */
export function findLabels(html: string): FoundLabel[] {
  const found: FoundLabel[] = []
  const lastOpening = lastBefore(html, '<')
  const lastClosing = lastBefore(html, '>')
  let line = { start: -1, isDefinition: false }
  // To go from "#" to "#" is many times as fast as to try the pattern everywhere.
  for (let index = html.indexOf('#'); index !== -1; index = html.indexOf('#', index + 1)) {
    labelHere.lastIndex = Math.max(index - 1, 0)
    const match = labelHere.exec(html)
    const isThisOne = match && match.index + match[0].length - match[1]!.length === index
    // Texts and values never hold a bare "<" or ">".
    if (!isThisOne || lastOpening(index) > lastClosing(index)) continue
    const start = lastClosing(index) + 1
    if (start !== line.start) line = { start, isDefinition: isDefinition(html, start) }
    if (!line.isDefinition) found.push({ label: match[1]!, index })
  }
  if (found.length === 0) return found
  const isCode = codeIn(html)
  return found.filter(({ index }) => !isCode(index))
}

/** Where the sign stands last before an index. To be asked in order: it goes through the text only once. */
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

/** A line that gives links their address by name: "[install]: #install". In a list it is a line like any other. */
function isDefinition(html: string, start: number): boolean {
  if (!html.endsWith('<p>', start) || html.endsWith('<li><p>', start)) return false
  const end = html.indexOf('<', start)
  return html.startsWith('</p>', end) && definitionPattern.test(html.slice(start, end))
}

/** The labels of a page, each once. */
export function extractLabels(html: string | null | undefined): string[] {
  return html ? [...new Set(findLabels(html).map(({ label }) => label))] : []
}
