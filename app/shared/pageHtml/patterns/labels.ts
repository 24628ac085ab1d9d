import { labelPatterns } from '../../labels'
import { findCodeSpans, isInside } from './codeSpans'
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
  // To go from "#" to "#" is many times as fast as to try the pattern everywhere.
  for (let index = html.indexOf('#'); index !== -1; index = html.indexOf('#', index + 1)) {
    labelHere.lastIndex = Math.max(index - 1, 0)
    const match = labelHere.exec(html)
    const isThisOne = match && match.index + match[0].length - match[1]!.length === index
    if (isThisOne && !isInTag(html, index) && !isInDefinition(html, index)) found.push({ label: match[1]!, index })
  }
  const codeSpans = found.length > 0 ? findCodeSpans(html) : []
  return found.filter(({ index }) => !isInside(codeSpans, index))
}

/** Texts and values never hold a bare "<" or ">". */
function isInTag(html: string, index: number): boolean {
  return html.lastIndexOf('<', index) > html.lastIndexOf('>', index)
}

/** A line that gives links their address by name: "[install]: #install". In a list it is a line like any other. */
function isInDefinition(html: string, index: number): boolean {
  const start = html.lastIndexOf('>', index) + 1
  if (!html.endsWith('<p>', start) || html.endsWith('<li><p>', start)) return false
  return definitionPattern.test(html.slice(start, html.indexOf('</p>', index)))
}

/** The labels of a page, each once. */
export function extractLabels(html: string | null | undefined): string[] {
  return html ? [...new Set(findLabels(html).map(({ label }) => label))] : []
}
