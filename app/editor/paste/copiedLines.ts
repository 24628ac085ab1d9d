import type { Node, ResolvedPos, Slice } from '@tiptap/pm/model'
import { isList, TASK_NODE } from '@/shared/pageHtml'
import { copiedDateOf } from '../tasks/taskDate'
import { textOfElement } from './textOfElement'

interface Line {
  words: string
  /** With what a reader sees around them: the sign or number of an item, the tick and date of a task. */
  shown: string
  /** How deep the item is nested. */
  level: number
}

/** What was last copied as plain text, and its words alone. */
let copied = { text: '', words: '' }

/**
 * The plain text of what is copied from `$from` on, with a line for each line of the page. Several have their signs, as
 * markdown writes them. A single one is words: elsewhere it is looked for, run or made a title.
 */
export function writeCopiedText(slice: Slice, $from: ResolvedPos): string {
  const above = $from.depth - slice.openStart
  const skipped = Array.from({ length: slice.openStart }, (_, level) => $from.index(above + level + 1))
  const lines = linesOf(slice, skipped)
  const words = wordsIn(lines)
  // Nested items can come without the one to which they belong.
  let outermost = Infinity
  const shown = lines.map(({ shown, level }) => {
    outermost = Math.min(outermost, level)
    return '    '.repeat(level - outermost) + shown
  })
  copied = { text: words.trim().includes('\n') ? shown.join('\n') : words, words }
  return copied.text
}

/** The words alone, if this plain text was copied here. What they become is up to the place where they are pasted. */
export function withoutSigns(text: string): string {
  return text.replaceAll('\r', '') === copied.text ? copied.words : text
}

export const wordsOf = (slice: Slice) => wordsIn(linesOf(slice))

const wordsIn = (lines: readonly Line[]) => lines.map(({ words }) => words).join('\n')

function linesOf({ content }: Slice, skipped: readonly number[] = []): Line[] {
  return content.content.flatMap((block, at) => linesIn(block, at === 0 ? skipped : []))
}

/** `skipped` tells for each level how many blocks before the first one were not copied. Items keep their numbers. */
function linesIn(block: Node, [before = 0, ...skipped]: readonly number[], sign = '', level = 0): Line[] {
  const { type, attrs, children } = block
  const words = wordsOfLine(block)
  if (words === null) {
    return children.flatMap((child, at) => {
      const number = type.name === 'orderedList' ? `${Number(attrs.start) + before + at}. ` : '- '
      const isNested = type.name === 'listItem' && isList(child.type)
      return linesIn(child, at === 0 ? skipped : [], isList(type) ? number : sign, isNested ? level + 1 : level)
    })
  }
  // Nobody sees a picture without a description, or the sign of an item without words.
  if (words === '') return block.isLeaf ? [] : [{ words, shown: '', level }]
  const isTask = type.name === TASK_NODE
  const shown = isTask ? `${sign}[${attrs.completed ? 'x' : ' '}] ${words}${copiedDateOf(attrs)}` : sign + words
  return [{ words, shown, level }]
}

/** Null for a block that has several lines. */
function wordsOfLine(block: Node): string | null {
  if (block.isLeaf) return textOfElement(block)
  if (block.isTextblock) return textOf(block)
  // Spreadsheets make cells of tabs. Some rows come without a table.
  return block.type.name === 'tableRow' ? block.children.map(cell => textOf(cell, ' ')).join('\t') : null
}

function textOf(block: Node, separator?: string): string {
  return block.textBetween(0, block.content.size, separator, textOfElement)
}
