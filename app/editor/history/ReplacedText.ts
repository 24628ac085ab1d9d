import { Extension } from '@tiptap/core'
import type { Fragment } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { clamp, difference } from 'lodash-es'
import { writePageHtml } from '@/shared/pageHtml'
import { plainWords } from '@/shared/pageHtml/plainWords'
import type { EditorContext } from '../EditorContext'

/** In letters. A sentence of `SHORT` is often written anew. */
const SHORT = 50
const LONG = 200

/**
 * Saves a version of the page before a single change, also by undo, after which a long text of it, or most of a short
 * page, stands nowhere in it. Example: everything is selected, and a letter is typed by mistake.
 */
export function createReplacedText({ documentId, services }: EditorContext) {
  return Extension.create({
    name: 'replacedText',
    onTransaction({ transaction }) {
      if (!documentId || transaction.getMeta('addToHistory') === false || !losesMuch(transaction)) return
      services.entities.version
        .keepReplaced(documentId, writePageHtml(transaction.before))
        .catch((error: unknown) => console.error(`The replaced text of page ${documentId} is not kept`, error))
    },
  })
}

function losesMuch({ before, doc, docs, mapping }: Transaction): boolean {
  const parts: string[][] = []
  mapping.maps.forEach((map, at) => map.forEach((from, to) => parts.push(wordsOf(docs[at]!.slice(from, to)))))
  const removed = parts.flat()
  const size = sizeOf(removed)
  // Nearly every change ends here, before the whole page is read.
  if (size <= SHORT) return false
  const most = clamp(before.textContent.length / 2, SHORT, LONG)
  return size > most && sizeOf(difference(removed, wordsOf(doc))) > most
}

function wordsOf(part: { content: Fragment }): string[] {
  return plainWords(writePageHtml(part)).split(/\s+/)
}

function sizeOf(words: readonly string[]): number {
  return words.reduce((size, word) => size + word.length, 0)
}
