import { Extension } from '@tiptap/core'
import { closeHistory, isHistoryTransaction, redoDepth } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { writePageHtml } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'
import { redoAll } from './packHistory'

/** In letters. Less is quickly written again. */
const SHORTEST = 20
/** So much is worth keeping also where it is a small part of its page. */
const LONG = 200

/**
 * Keeps among the page's versions what a single change can take away: the text that somebody replaces at once, perhaps
 * by a letter, and what they have undone when they write on, after which nobody can redo it.
 */
export function createReplacedText(context: EditorContext) {
  function keep(page: Node): void {
    const { documentId, services } = context
    if (!documentId) return
    services.entities.version
      .keepReplaced(documentId, writePageHtml(page))
      .catch((error: unknown) => console.error(`The replaced text of page ${documentId} is not kept`, error))
  }

  return Extension.create({
    name: 'replacedText',
    dispatchTransaction({ transaction, next }) {
      const { before, doc, docChanged } = transaction
      if (!docChanged || transaction.getMeta('addToHistory') === false) return next(transaction)

      const { state } = this.editor
      const endsRedoing = !isHistoryTransaction(transaction) && Number(redoDepth(state)) > 0
      const undone = endsRedoing ? redoAll(state) : null
      const isReplacing = replacesMuch(transaction)
      // One undo brings it back, however quickly the change followed what was typed.
      next(isReplacing ? closeHistory(transaction) : transaction)
      if (isReplacing) keep(before)
      if (undone && losesMuch(undone, doc)) keep(undone)
    },
  })
}

/** The texts are compared only after a change that is large enough. */
function replacesMuch({ before, doc, mapping }: Transaction): boolean {
  let replaced = 0
  for (const map of mapping.maps) map.forEach((from, to) => (replaced += to - from))
  return (replaced >= LONG || replaced * 2 >= before.content.size) && losesMuch(before, doc)
}

function losesMuch(before: Node, after: Node): boolean {
  const left = new Set(wordsOf(after))
  const words = wordsOf(before)
  const lost = sizeOf(words.filter(word => !left.has(word)))
  return lost >= LONG || (lost >= SHORTEST && lost * 2 >= sizeOf(words))
}

function wordsOf(doc: Node): string[] {
  return doc.textBetween(0, doc.content.size, '\n', ' ').match(/\S+/g) ?? []
}

function sizeOf(words: readonly string[]): number {
  return words.reduce((size, word) => size + word.length, 0)
}
