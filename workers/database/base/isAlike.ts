import { sortBy } from 'lodash-es'

/** Whether one text was probably made from the other: both have most of their lines in common. */
export function isAlike(one: string, other: string): boolean {
  const [lines, others] = [one, other].map(text => new Set(linesOf(text))) as [Set<string>, Set<string>]
  const shared = [...lines].filter(line => others.has(line))
  return 4 * lengthOf(shared) > lengthOf(lines) + lengthOf(others)
}

/** Whether two texts have so few words in common that none was made from the other. */
export function areStrange(one: string, other: string): boolean {
  const texts = [one, other].map(text => text.replace(/<[^<>]*>/g, ' '))
  const [shorter, longer] = sortBy(texts, 'length') as [string, string]
  const [words, others] = [shorter, longer].map(text => new Set(text.toLowerCase().match(/[\p{L}\p{N}]+/gu)))
  if (words!.size === 0 || longer.startsWith(shorter.trim())) return false
  return [...words!].filter(word => others!.has(word)).length * 2 < words!.size
}

/** Of markdown or of a page's HTML, without blank ones, and without the ids that each device gives to tasks and headings. */
export function linesOf(text = ''): string[] {
  const words = text.replace(/(<[^<>]*?) (?:data-)?id="[^"<>]*"/g, '$1')
  return words.split(/\n|(?<=<\/(?:p|li|h\d)>)/).flatMap(line => line.trim() || [])
}

export function lengthOf(lines: Iterable<string>): number {
  return [...lines].reduce((sum, line) => sum + line.length, 0)
}
