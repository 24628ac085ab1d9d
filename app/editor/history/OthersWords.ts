import { Extension } from '@tiptap/core'
import { history } from '@tiptap/pm/history'
import type { Node, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'

/** A line, or a part of one, that others wrote. */
interface Words {
  text: string
  /** The person here has deleted it, so it is not put back. */
  isDeleted?: boolean
  /** It was deleted here and came back by undoing. Redoing may delete it again. */
  wasDeleted?: boolean
}

const MOST_WORDS = 1000
const key = new PluginKey<readonly Words[]>('othersWords')
const historyKey = history().spec.key as PluginKey

/**
 * Marks a change that was not made in this editor, but by another program, on another device or in another part of the
 * window. Undo passes over it.
 */
export function comesFromElsewhere(transaction: Transaction): Transaction {
  return transaction.setMeta('addToHistory', false).setMeta(key, true)
}

/**
 * Keeps undo from deleting what others wrote.
 *
 * Example: Ana writes the line "Book a hotel". On another device Ben makes it "Book a hotel near the lake". When Ana
 * undoes her line, the engine removes all of it. This plugin puts "near the lake" back, as a part of the same undo
 * step, so that redoing it gives the whole line again.
 */
export function createOthersWords(): Plugin<readonly Words[]> {
  return new Plugin<readonly Words[]>({
    key,
    state: {
      init: () => [],
      apply(transaction, words) {
        if (!transaction.docChanged) return words
        if (transaction.getMeta(key)) return [...words, ...findNew(transaction)].slice(-MOST_WORDS)
        return words.length ? followOwn(transaction, words) : words
      },
    },
    appendTransaction: putBack,
  })
}

const wayOf = (transaction: Transaction) => (transaction.getMeta(historyKey) as { redo: boolean } | undefined)?.redo

/** Notes which of the words the person deletes here, and which come back when that is undone. */
function followOwn(transaction: Transaction, words: readonly Words[]): readonly Words[] {
  const { docs, doc, mapping } = transaction
  const [removed, added] = [[] as string[], [] as string[]]
  mapping.maps.forEach((map, at) => {
    const later = mapping.slice(at + 1)
    map.forEach((from, to, newFrom, newTo) => {
      removed.push(...linesIn(docs[at]!, from, to).map(({ text }) => text))
      added.push(...linesIn(doc, later.map(newFrom, -1), later.map(newTo, 1), true).map(({ text }) => text))
    })
  })
  const isIn = (lines: readonly string[], text: string) => lines.some(line => line.includes(text))
  const isUndone = wayOf(transaction) === false
  return words.map(known => {
    const { text, isDeleted } = known
    if (isDeleted) return isUndone && isIn(added, text) ? { text, wasDeleted: true } : known
    const isGone = !isUndone && isIn(removed, text) && !isIn(added, text)
    return isGone ? { text, isDeleted: true, wasDeleted: true } : known
  })
}

export const OthersWords = Extension.create({
  name: 'othersWords',
  addProseMirrorPlugins: () => [createOthersWords()],
})

function findNew({ doc, mapping }: Transaction): Words[] {
  const words: Words[] = []
  mapping.maps.forEach((map, at) => {
    const later = mapping.slice(at + 1)
    map.forEach((_from, _to, from, to) => {
      for (const line of linesIn(doc, later.map(from, -1), later.map(to, 1))) {
        // When others correct a letter, the whole word is noted: a single letter could not be found again.
        const start = line.text.slice(0, line.from + 1).search(/(?<!\S)\S*$/)
        const end = line.to - 1 + line.text.slice(line.to - 1).search(/\s|$/)
        const text = line.text.slice(start, end).trim()
        if (text) words.push({ text })
      }
    })
  })
  return words
}

interface Line {
  text: string
  /** Where the text of the line begins in the page. */
  start: number
  /** The part of `text` that lies in the range, counted from the start of the line. */
  from: number
  to: number
}

function linesIn(doc: Node, from: number, to: number, alsoTouched = false): Line[] {
  const lines: Line[] = []
  doc.nodesBetween(from, to, (node, position) => {
    if (!node.isTextblock) return true
    const start = position + 1
    const text = node.textBetween(0, node.content.size, '', '\uFFFC')
    const inText = (at: number) => Math.min(Math.max(0, at - start), text.length)
    if (alsoTouched || inText(from) < inText(to)) lines.push({ text, start, from: inText(from), to: inText(to) })
    return false
  })
  return lines
}

function putBack(transactions: readonly Transaction[], before: EditorState, { tr }: EditorState): Transaction | null {
  const way = transactions.map(wayOf).find(redo => redo !== undefined)
  if (way === undefined) return null
  const guarded = key.getState(before)!.filter(({ isDeleted, wasDeleted }) => !(way ? wasDeleted : isDeleted))
  const texts = guarded.map(({ text }) => text)
  for (const { lost, place } of findLost(transactions, texts, tr.doc).toReversed()) tr.replaceRange(place, place, lost)
  return tr.docChanged ? tr : null
}

/** The words that the change removed, each with the place where it would stand now. */
function findLost(
  transactions: readonly Transaction[],
  words: readonly string[],
  doc: Node,
): { lost: Slice; place: number }[] {
  if (!words.length) return []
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

/** A whole line is put back with its block, such as a task in its list; a part of a line with the blank before it. */
function cut(doc: Node, { text, start }: Line, from: number, to: number): Slice {
  if (from > 0 || to < text.length) return doc.slice(start + from - (from > 0 ? 1 : 0), start + to)
  let $line = doc.resolve(start)
  while ($line.depth > 1 && $line.node(-1).childCount === 1) $line = doc.resolve($line.before())
  return doc.slice($line.before(), $line.after())
}
