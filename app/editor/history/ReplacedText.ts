import { Extension } from '@tiptap/core'
import type { Fragment } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { difference } from 'lodash-es'
import { writePageHtml } from '@/shared/pageHtml'
import { plainWords } from '@/shared/pageHtml/plainWords'
import type { EditorContext } from '../EditorContext'

/** In letters. */
const LONG = 200

/**
 * Saves a version of the page before a single change, also by undo, after which so many of its words stand nowhere in
 * it. Example: everything is selected, and a letter is typed by mistake.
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

function losesMuch({ doc, docs, mapping }: Transaction): boolean {
  const parts: string[][] = []
  mapping.maps.forEach((map, at) => map.forEach((from, to) => parts.push(wordsOf(docs[at]!.slice(from, to)))))
  const removed = parts.flat()
  return sizeOf(removed) > LONG && sizeOf(difference(removed, wordsOf(doc))) > LONG
}

function wordsOf(part: { content: Fragment }): string[] {
  return plainWords(writePageHtml(part)).split(/\s+/)
}

function sizeOf(words: readonly string[]): number {
  return words.reduce((size, word) => size + word.length, 0)
}
