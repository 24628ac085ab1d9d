import { maxBy } from 'lodash-es'
import { dayForms } from './dayForms'
import { hourForms } from './hourForms'
import { readCount } from './readCount'
import type { QuickaddOptions } from './QuickAddResult'
import type { Said, TimeWords } from './TimeWords'

/** "Tomorrow 5.50 euros". */
const amount = '(?<=\\d) (?:€|(?:dollar|euro|pound)s?\\b)'

const patterns = [...dayForms, ...hourForms].map(([words, read]) => {
  return { pattern: new RegExp(`(?:${words})(?![\\w'’%€$£]|[-.:/&]\\w|${amount})`, 'iy'), read }
})

/** In the order of the text. Where several could begin, the longest one does. */
export function findTimeWords(text: string, now: Date, options: QuickaddOptions): TimeWords[] {
  const found: TimeWords[] = []
  for (const { index } of text.matchAll(/(?<=^|[\s(])[^\s(]/g)) {
    const last = found.at(-1)
    if (last && index < last.index + last.text.length) continue
    const words = patterns.flatMap(({ pattern, read }): TimeWords[] => {
      pattern.lastIndex = index
      const match = pattern.exec(text)
      if (!match) return []
      const said: Said = { ...match.groups, text: match[0] }
      const meaning = read(said, now, options)
      if (meaning === undefined) return []
      const every = /\b(?:every|each)\b/i.test(match[0]) ? { every: { interval: readCount(said['interval']) } } : {}
      return [{ index, text: match[0], ...every, ...(meaning ?? { fits: () => false }) }]
    })
    const longest = maxBy(words, ({ text }) => text.length)
    if (longest) found.push(longest)
  }
  return found
}
