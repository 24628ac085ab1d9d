import { sortBy } from 'lodash-es'

/**
 * Whether the texts of a page and a file have so few words in common that none was made from the other. No file has its
 * words from a page in which nobody has written yet.
 */
export function areStrange(page: string, file: string): boolean {
  const texts = [page, file].map(text => text.replace(/<[^<>]*>/g, ' ').toLowerCase())
  const [words, others] = texts.map(text => new Set(text.match(/[\p{L}\p{N}]+/gu))) as [Set<string>, Set<string>]
  if (words.size === 0 || others.size === 0) return others.size > 0
  const [shorter, longer] = sortBy(texts, 'length') as [string, string]
  const shared = [...words].filter(word => others.has(word))
  return !longer.startsWith(shorter.trim()) && shared.length * 2 < Math.min(words.size, others.size)
}
