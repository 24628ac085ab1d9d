import { Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { writePageHtml } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'

/** In letters. Less is quickly written again. */
const SHORTEST = 20

/**
 * Whoever replaces half of a page at once, perhaps with a single letter, has it back with one undo, however quickly it
 * followed what they typed, and finds it among the page's versions.
 */
export function createReplacedText(context: EditorContext) {
  function keep(pageId: string, page: Node): void {
    context.services.entities.version
      .keepReplaced(pageId, writePageHtml(page))
      .catch((error: unknown) => console.error(`The replaced text of page ${pageId} is not kept`, error))
  }

  return Extension.create({
    name: 'replacedText',
    dispatchTransaction({ transaction, next }) {
      const isReplacing = transaction.getMeta('addToHistory') !== false && replacesHalf(transaction)
      next(isReplacing ? closeHistory(transaction) : transaction)
      if (isReplacing && context.documentId) keep(context.documentId, transaction.before)
    },
  })
}

function replacesHalf({ before, doc, mapping }: Transaction): boolean {
  let replaced = 0
  for (const map of mapping.maps) map.forEach((from, to) => (replaced += to - from))
  if (replaced * 2 < before.content.size) return false

  const left = new Set(linesOf(doc))
  const sizeOf = (lines: string[]) => lines.reduce((size, line) => size + line.length, 0)
  const lost = sizeOf(linesOf(before).filter(line => !left.has(line)))
  return lost >= SHORTEST && lost * 2 >= sizeOf(linesOf(before))
}

function linesOf(doc: Node): string[] {
  return doc.textBetween(0, doc.content.size, '\n', '\uFFFC').split('\n')
}
