import { mergeWords, type Word } from './mergeLines'

const lineBreak = /\\n|&#10;/g

/**
 * Joins two changes of a diagram's text (`expression`) line by line. Null when both changed the same line, each in its
 * own way: a line with the words of both would be no diagram any more.
 */
export function mergeDiagram(base: string, ours: string, theirs: string): string | null {
  let isSameLine = false
  const [before, our, their] = [base, ours, theirs].map(linesOf) as [Word[], Word[], Word[]]
  const merged = mergeWords(before, our, their, () => (isSameLine = true))
  const text = merged.map(({ text }) => text).join('')
  return isSameLine ? null : `"${text.replaceAll('\n', '\\n')}"`
}

/** Each with the break before it. */
function linesOf(value: string): Word[] {
  const lines = value
    .slice(1, -1)
    .replace(lineBreak, '\n')
    .split(/(?=\n)/)
  return lines.map(text => ({ text, marks: [] }))
}
