import { countBy } from 'lodash-es'
import type { PageHtml } from '../../records'
import { plainWords } from '../plainWords'
import { htmlOf, readElements } from './elements'

/**
 * For a line that has reached both devices by another way, such as a program that mirrors their folders. It can stand at
 * another place in each text. What both have added once stands there once.
 */
export function withEachLineOnce(merged: PageHtml, base: PageHtml, texts: readonly PageHtml[]): PageHtml {
  const [lines, former, ...added] = [merged, base, ...texts].map(html => countBy(readElements(html).map(htmlOf)))
  const isDoubled = (line: string) =>
    lines![line]! > 1 && !former![line] && added.every(ofText => ofText[line] === 1) && plainWords(line).trim() !== ''
  if (!Object.keys(lines!).some(isDoubled)) return merged
  const seen = new Set<string>()
  const isFirst = (line: string) => !isDoubled(line) || (!seen.has(line) && seen.add(line))
  return readElements(merged).map(htmlOf).filter(isFirst).join('')
}
