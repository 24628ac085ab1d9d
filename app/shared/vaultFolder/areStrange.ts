import { sortBy } from 'lodash-es'

/** Whether two texts have so few words in common that none was made from the other. */
export function areStrange(one: string, other: string): boolean {
  const texts = [one, other].map(text => text.replace(/<[^<>]*>/g, ' '))
  const [shorter, longer] = sortBy(texts, 'length') as [string, string]
  const [words, others] = [shorter, longer].map(text => new Set(text.toLowerCase().match(/[\p{L}\p{N}]+/gu)))
  if (words!.size === 0 || longer.startsWith(shorter.trim())) return false
  return [...words!].filter(word => others!.has(word)).length * 2 < words!.size
}
