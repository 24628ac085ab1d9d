import { Extension } from '@tiptap/core'
import { closeHistory, isHistoryTransaction, redoDepth } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import type { EditorState, Selection, Transaction } from '@tiptap/pm/state'
import { writePageHtml } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'
import { redoAll } from './packHistory'

/** In letters. A shorter text is kept only if it had been selected. */
const SHORTEST = 20
/** In letters. A text of this length is kept even if it is a small part of its page. */
const LONG = 200

type PageContext = Pick<EditorContext, 'documentId' | 'services'>

function keep({ documentId, services }: PageContext, page: Node, lost: string[] = []): void {
  if (!documentId) return
  services.entities.version
    .keepReplaced(documentId, writePageHtml(page), lost)
    .catch((error: unknown) => console.error(`The replaced text of page ${documentId} is not kept`, error))
}

/**
 * Called when a page is left. Text that was undone could still be redone there, but that chance is lost when the window
 * is closed or another editor of the page was used later. So the text is saved as a version.
 */
export function keepUndone(context: PageContext, state: EditorState): void {
  const undone = Number(redoDepth(state)) > 0 ? redoAll(state) : null
  if (undone && isText(listLostWords(undone, state.doc).join(' '))) keep(context, undone)
}

/**
 * Saves a version of the page before a single change that destroys much of its text. The person finds it in the page's
 * version history. There are two such changes:
 *
 * - A longer text is replaced at once. Example: everything is selected, and a letter is typed by mistake.
 * - Something was undone, and then a letter is typed. From then on the undone text cannot be redone.
 *
 * Deleting letter by letter, or correcting a few words, saves no version.
 */
export function createReplacedText(context: EditorContext) {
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
      // A change of its own for undo. Otherwise it would be joined with what was typed right before.
      next(isReplacing ? closeHistory(transaction) : transaction)
      if (isReplacing) keep(context, before, selected)
      if (undone && isText(listLostWords(undone, doc).join(' '))) keep(context, undone)
    },
  })
}

/**
 * The selected lines that the page no longer has anywhere after the change. None if only a few words of a line were
 * selected, unless they were the whole text.
 */
function listLostSelection({ from, to, empty, $from, $to }: Selection, { before, doc }: Transaction): string[] {
  if (empty) return []
  const selected = textOf(before, from, to).trim()
  const isInLine = $from.sameParent($to) && to - from < $from.parent.content.size
  const isShort = isInLine ? selected.length < SHORTEST : !isText(selected)
  if (isShort && (selected.length < 2 || selected !== textOf(before).trim())) return []
  const left = textOf(doc)
  return selected.split('\n').filter(line => line.trim() && !left.includes(line))
}

/** Comparing the texts is slow in a long page, so it is done only after a change of some size. */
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

/** Two words, or a certain length: Chinese, for example, has no blanks between words. */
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
