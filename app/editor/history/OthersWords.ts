import { Extension } from '@tiptap/core'
import { history } from '@tiptap/pm/history'
import type { Node, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Mapping } from '@tiptap/pm/transform'

/** A line, or a part of one, that others wrote. */
interface Words {
  text: string
  /** Somebody has taken it out here, on purpose. */
  isTaken?: boolean
  /** They did so once: redoing may do it again. */
  wasTaken?: boolean
}

const MOST_WORDS = 1000
const key = new PluginKey<readonly Words[]>('othersWords')
const historyKey = history().spec.key as PluginKey

/** Nobody can undo it here: it was done by another program, on another device, or in another part of the window. */
export function comesFromElsewhere(transaction: Transaction): Transaction {
  return transaction.setMeta('addToHistory', false).setMeta(key, true)
}

/**
 * Undoing a paragraph takes along what others wrote into it meanwhile. Their words are put back, within the same step:
 * whoever redoes it has the paragraph as it was.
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

/** What is taken out is no longer looked after, until undoing brings it back. */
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
    const { text, isTaken } = known
    if (isTaken) return isUndone && isIn(added, text) ? { text, wasTaken: true } : known
    const isGone = !isUndone && isIn(removed, text) && !isIn(added, text)
    return isGone ? { text, isTaken: true, wasTaken: true } : known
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
        // A letter that was mended in a word is nothing without the word.
        const start = line.text.slice(0, line.from + 1).search(/\S*$/)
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
  /** Where its text begins in the page. */
  start: number
  /** The part of the text that was asked for. */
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
  const guarded = key.getState(before)!.filter(({ isTaken, wasTaken }) => !(way ? wasTaken : isTaken))
  const texts = guarded.map(({ text }) => text)
  for (const { lost, place } of findLost(transactions, texts, tr.doc).toReversed()) tr.replaceRange(place, place, lost)
  return tr.docChanged ? tr : null
}

/** What of these words is gone, and where it would stand now. */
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

/** A whole line with what it is, such as a task; words with the space that kept them apart. */
function cut(doc: Node, { text, start }: Line, from: number, to: number): Slice {
  if (from > 0 || to < text.length) return doc.slice(start + from - (from > 0 ? 1 : 0), start + to)
  let $line = doc.resolve(start)
  while ($line.depth > 1 && $line.node(-1).childCount === 1) $line = doc.resolve($line.before())
  return doc.slice($line.before(), $line.after())
}
