import { Extension } from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'

/** Lines, or parts of them, each in its own words. */
type Words = readonly string[]

const MOST_WORDS = 1000
const key = new PluginKey<Words>('othersWords')

/** Nobody can undo it here: it was done by another program, on another device, or in another part of the window. */
export function comesFromElsewhere(transaction: Transaction): Transaction {
  return transaction.setMeta('addToHistory', false).setMeta(key, true)
}

/**
 * Undoing a paragraph takes along what others wrote into it meanwhile. Their words are put back, within the same step:
 * whoever redoes it has the paragraph as it was.
 */
export function createOthersWords(): Plugin<Words> {
  return new Plugin<Words>({
    key,
    state: {
      init: () => [],
      apply: (transaction, words) =>
        transaction.docChanged && transaction.getMeta(key)
          ? [...words, ...findNew(transaction)].slice(-MOST_WORDS)
          : words,
    },
    appendTransaction: putBack,
  })
}

export const OthersWords = Extension.create({
  name: 'othersWords',
  addProseMirrorPlugins: () => [createOthersWords()],
})

function findNew({ doc, mapping }: Transaction): string[] {
  const words: string[] = []
  mapping.maps.forEach((map, at) => {
    const later = mapping.slice(at + 1)
    map.forEach((_from, _to, from, to) => {
      for (const line of linesIn(doc, later.map(from, -1), later.map(to, 1))) {
        // A letter that was mended in a word is nothing without the word.
        const start = line.text.slice(0, line.from + 1).search(/\S*$/)
        const end = line.to - 1 + line.text.slice(line.to - 1).search(/\s|$/)
        const text = line.text.slice(start, end).trim()
        if (text) words.push(text)
      }
    })
  })
  return words
}

interface Line {
  text: string
  /** Where its text begins in the page. */
  start: number
  /** The part of the text that was asked for. */
  from: number
  to: number
}

function linesIn(doc: Node, from: number, to: number): Line[] {
  const lines: Line[] = []
  doc.nodesBetween(from, to, (node, position) => {
    if (!node.isTextblock) return true
    const start = position + 1
    const text = node.textBetween(0, node.content.size, '', '\uFFFC')
    const inText = (at: number) => Math.min(Math.max(0, at - start), text.length)
    if (inText(from) < inText(to)) lines.push({ text, start, from: inText(from), to: inText(to) })
    return false
  })
  return lines
}

function putBack(transactions: readonly Transaction[], before: EditorState, { tr }: EditorState): Transaction | null {
  const words = key.getState(before)!
  if (!words.length || !transactions.some(isHistoryTransaction)) return null
  for (const { lost, place } of findLost(transactions, words, tr.doc).toReversed()) tr.replaceRange(place, place, lost)
  return tr.docChanged ? tr : null
}

/** What of these words is gone, and where it would stand now. */
function findLost(transactions: readonly Transaction[], words: Words, doc: Node): { lost: Slice; place: number }[] {
  const left = doc.textBetween(0, doc.content.size, '\n', '\uFFFC')
  const missing = new Set(words.filter(text => !left.includes(text)))
  const maps = transactions.flatMap(({ mapping }) => mapping.maps)
  const docs = transactions.flatMap(({ docs }) => docs)
  const found: { lost: Slice; place: number }[] = []
  if (missing.size) {
    maps.forEach((map, at) => {
      map.forEach((from, to) => {
        for (const line of linesIn(docs[at]!, from, to)) {
          for (const text of missing) {
            const start = line.text.indexOf(text)
            if (start < 0 || !missing.delete(text)) continue
            const place = new Mapping(maps.slice(at)).map(line.start + start, -1)
            found.push({ lost: cut(docs[at]!, line, start, start + text.length), place })
          }
        }
      })
    })
  }
  return found.sort((one, other) => one.place - other.place)
}

/** A whole line with what it is, such as a task; words with the space that kept them apart. */
function cut(doc: Node, { text, start }: Line, from: number, to: number): Slice {
  if (from > 0 || to < text.length) return doc.slice(start + from - (from > 0 ? 1 : 0), start + to)
  let $line = doc.resolve(start)
  while ($line.depth > 1 && $line.node(-1).childCount === 1) $line = doc.resolve($line.before())
  return doc.slice($line.before(), $line.after())
}
