import { labelPatterns } from '../../labels'
import { findCodeSpans, isInside } from './codeSpans'

export interface FoundLabel {
  label: string
  /** Where its "#" stands. */
  index: number
}

/** The labels of a page in the order of its text, repeated ones too. In code and in attributes there are none. */
export function findLabels(html: string): FoundLabel[] {
  if (!html.includes('#')) return []
  const codeSpans = findCodeSpans(html)
  return [...html.matchAll(labelPatterns.label)]
    .map(match => ({ label: match[1]!, index: match.index + match[0].length - match[1]!.length }))
    .filter(({ index }) => !isInside(codeSpans, index) && !isInTag(html, index))
}

/** Texts and values never hold a bare "<" or ">". */
function isInTag(html: string, index: number): boolean {
  return html.lastIndexOf('<', index) > html.lastIndexOf('>', index)
}

/** The labels of a page, each once. */
export function extractLabels(html: string | null | undefined): string[] {
  return html ? [...new Set(findLabels(html).map(({ label }) => label))] : []
}
