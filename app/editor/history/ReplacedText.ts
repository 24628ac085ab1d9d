import { Extension } from '@tiptap/core'
import { closeHistory, isHistoryTransaction, redoDepth } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import type { Selection, Transaction } from '@tiptap/pm/state'
import { writePageHtml } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'
import { redoAll } from './packHistory'

/** In letters. Without anything selected, less is quickly written again. */
const SHORTEST = 20
/** So much is worth keeping also where it is a small part of its page. */
const LONG = 200

/**
 * Keeps among the page's versions what a single change can take away: the text that somebody replaces at once, perhaps
 * by a letter, and what they have undone when they write on, after which nobody can redo it. Letters that are deleted
 * one by one, and a few words that are corrected, are no loss.
 */
export function createReplacedText(context: EditorContext) {
  function keep(page: Node, lost: string[]): void {
    const { documentId, services } = context
    if (!documentId) return
    services.entities.version
      .keepReplaced(documentId, writePageHtml(page), lost)
      .catch((error: unknown) => console.error(`The replaced text of page ${documentId} is not kept`, error))
  }

  return Extension.create({
    name: 'replacedText',
    dispatchTransaction({ transaction, next }) {
      const { before, doc, docChanged } = transaction
      if (!docChanged || transaction.getMeta('addToHistory') === false) return next(transaction)

      const { state } = this.editor
      const isHistory = isHistoryTransaction(transaction)
      const undone = !isHistory && Number(redoDepth(state)) > 0 ? redoAll(state) : null
      const selected = isHistory ? [] : listLostSelection(state.selection, transaction)
      const isReplacing = selected.length > 0 || replacesMuch(transaction)
      // One undo brings it back, however quickly the change followed what was typed.
      next(isReplacing ? closeHistory(transaction) : transaction)
      if (isReplacing) keep(before, selected)
      if (undone && isText(listLostWords(undone, doc).join(' '))) keep(undone, [])
    },
  })
}

/** The selected lines that are nowhere in the page after the change; none where a few words of a line were selected. */
function listLostSelection({ from, to, empty, $from, $to }: Selection, { before, doc }: Transaction): string[] {
  if (empty) return []
  const selected = textOf(before, from, to).trim()
  const isInLine = $from.sameParent($to) && to - from < $from.parent.content.size
  const isShort = isInLine ? selected.length < SHORTEST : !isText(selected)
  if (isShort && (selected.length < 2 || selected !== textOf(before).trim())) return []
  const left = textOf(doc)
  return selected.split('\n').filter(line => line.trim() && !left.includes(line))
}

/** The texts are compared only after a change that is large enough. */
function replacesMuch({ before, doc, mapping }: Transaction): boolean {
  let replaced = 0
  for (const map of mapping.maps) map.forEach((from, to) => (replaced += to - from))
  if (replaced < LONG && replaced * 2 < before.content.size) return false
  const lost = sizeOf(listLostWords(before, doc))
  return lost >= LONG || (lost >= SHORTEST && lost * 2 >= sizeOf(wordsOf(before)))
}

function listLostWords(before: Node, after: Node): string[] {
  const left = new Set(wordsOf(after))
  return wordsOf(before).filter(word => !left.has(word))
}

/** Not all languages part their words by blanks. */
function isText(text: string): boolean {
  return /\S\s+\S/.test(text) || text.length >= SHORTEST
}

function wordsOf(doc: Node): string[] {
  return textOf(doc).match(/\S+/g) ?? []
}

function textOf(doc: Node, from = 0, to = doc.content.size): string {
  return doc.textBetween(from, to, '\n', ' ')
}

function sizeOf(words: readonly string[]): number {
  return words.reduce((size, word) => size + word.length, 0)
}
