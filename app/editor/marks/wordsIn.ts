import type { Node } from '@tiptap/pm/model'
import { readDefinition } from '@/shared/pageHtml/patterns'

/** Blanks, quotation marks, and signs of Chinese and other languages that put no blank behind an address end it. */
const wordPattern = /[^\s"„‚\p{Pi}\p{Pf}\p{Lo}\u3000-\u303F\uFF00-\uFFEF]+/gu

export interface Word {
  from: number
  to: number
  text: string
}

/** The words that touch this part of a page. Code has none, nor has a line that defines where links lead. */
export function wordsIn(doc: Node, from: number, to = from): Word[] {
  const words: Word[] = []
  doc.nodesBetween(from, to, (line, position) => {
    if (!line.isTextblock) return true
    const written = line.textBetween(0, line.content.size, null, ' ')
    if (line.type.spec.code || readDefinition(written)) return false
    for (const { 0: text, index } of written.matchAll(wordPattern)) {
      const word = { from: position + 1 + index, to: position + 1 + index + text.length, text }
      if (word.from <= to && word.to >= from) words.push(word)
    }
    return false
  })
  return words
}
