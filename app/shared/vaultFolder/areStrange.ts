import { sortBy } from 'lodash-es'

/**
 * Whether a page and a file are two things. They are if neither text begins with the other, and they share less than half of
 * the words of the shorter one. An empty file is like any page, but a file with words is never like an empty page.
 */
export function areStrange(page: string, file: string): boolean {
  const texts = [page, file].map(text => text.replace(/<[^<>]*>/g, ' ').toLowerCase())
  const [words, others] = texts.map(text => new Set(text.match(/[\p{L}\p{N}]+/gu))) as [Set<string>, Set<string>]
  if (words.size === 0 || others.size === 0) return others.size > 0
  const [shorter, longer] = sortBy(texts, 'length') as [string, string]
  const shared = [...words].filter(word => others.has(word))
  return !longer.startsWith(shorter.trim()) && shared.length * 2 < Math.min(words.size, others.size)
}
