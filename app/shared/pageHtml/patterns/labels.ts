import { labelPatterns } from '../../labels'
import { plainWords } from '../plainWords'
import { codeIn } from './codeSpans'
import { definitionPattern } from './definitions'

interface FoundLabel {
  label: string
  /** Of its "#" in the HTML. */
  index: number
}

const labelHere = new RegExp(labelPatterns.label.source, 'uy')
const lineEnd = /<(?:\/(?:p|h\d|div)|br)\b/

/** The labels of a page in the order of its text, repeated ones too. In code and in addresses there are none. */
function findLabels(html: string): FoundLabel[] {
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

/**
 * The page with another name for a label, or without it. Where words follow it in its line, as in "Met the #client today",
 * it is a part of the sentence, and only its "#" goes.
 */
export function renameLabel(html: string, label: string, newLabel: string | null): string {
  let renamed = ''
  let renamedFrom = html.length
  let nextLabel = html.length
  let isInSentence = false
  // From the end, since what follows a label decides.
  for (const { label: found, index } of findLabels(html).toReversed()) {
    const [line = '', ...lines] = html.slice(index + found.length, nextLabel).split(lineEnd)
    isInSentence = /[\p{L}\p{N}]/u.test(plainWords(line)) || (isInSentence && lines.length === 0)
    nextLabel = index
    if (found !== label) continue

    const name = newLabel ?? (isInSentence ? label.slice(1) : '')
    let [from, to] = [index, index + label.length]
    // One of the blanks around it goes along.
    if (!name && /\s/.test(html.charAt(from - 1))) from--
    else if (!name && /\s/.test(html.charAt(to))) to++
    renamed = name + html.slice(to, renamedFrom) + renamed
    renamedFrom = from
  }
  return html.slice(0, renamedFrom) + renamed
}

/** The labels of a page, each once. */
export function extractLabels(html: string | null | undefined): string[] {
  return html ? [...new Set(findLabels(html).map(({ label }) => label))] : []
}
