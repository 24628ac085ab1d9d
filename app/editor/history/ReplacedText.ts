import { Extension } from '@tiptap/core'
import { closeHistory, history, isHistoryTransaction, redoDepth, redoNoScroll } from '@tiptap/pm/history'
import { Fragment, type Node } from '@tiptap/pm/model'
import type { EditorState, Selection, Transaction } from '@tiptap/pm/state'
import { difference } from 'lodash-es'
import { writePageHtml } from '@/shared/pageHtml'
import { readAttributes } from '@/shared/pageHtml/plainWords'
import type { EditorContext } from '../EditorContext'

/**
 * In letters, as all sizes here. What formulas, pictures, links and the like say in their attributes counts as text. A
 * shorter text is kept only if it had been selected.
 */
const SHORTEST = 20
/** A text of this length is kept even if it is a small part of its page. */
const LONG = 200

type PageContext = Pick<EditorContext, 'documentId' | 'services'>

function keep({ documentId, services }: PageContext, page: Node, lost: string[] = []): void {
  if (!documentId) return
  services.entities.version
    .keepReplaced(documentId, writePageHtml(page), lost)
    .catch((error: unknown) => console.error(`The replaced text of page ${documentId} is not kept`, error))
}

/** The page after everything that was undone has been redone. */
function redoAll(state: EditorState): Node {
  let last = state.reconfigure({ plugins: [history()] })
  while (redoNoScroll(last, transaction => (last = last.apply(transaction))));
  return last.doc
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
      const replaced = isHistory ? [] : listReplaced(state.selection, transaction)
      const isReplacing = replaced.length > 0 || replacesMuch(transaction)
      // A change of its own for undo. Otherwise it would be joined with what was typed right before.
      next(isReplacing ? closeHistory(transaction) : transaction)
      if (isReplacing) keep(context, before, replaced)
      if (undone && isText(listLostWords(undone, doc).join(' '))) keep(context, undone)
    },
  })
}

/**
 * The stored form of all that was selected, if the page no longer has some line of it anywhere after the change. Nothing
 * if only a few words of a line were selected, unless they were the whole text.
 */
function listReplaced(selection: Selection, transaction: Transaction): string[] {
  const { before, doc } = transaction
  const range = selection.empty ? findRemoved(transaction) : selection
  if (!range || isEdited(range, transaction)) return []
  const { from, to } = range
  const [$from, $to] = [before.resolve(from), before.resolve(to)]
  const selected = textOf(before, from, to).trim()
  const isInLine = $from.sameParent($to) && $from.parent.isTextblock && to - from < $from.parent.content.size
  const isShort = isInLine ? selected.length < SHORTEST : !isText(selected)
  if (isShort && (selected.length < 2 || selected !== textOf(before).trim())) return []
  const left = textOf(doc)
  const isLost = selected.split('\n').some(line => line.trim() && !left.includes(line))
  return isLost ? listParts(before, range) : []
}

type Range = Pick<Selection, 'from' | 'to'>

/**
 * What goes as a whole although it was not selected: a formula or a link by Backspace, a row or a column of a table by
 * its menu. A column is a cell of each row.
 */
function findRemoved({ docs, mapping }: Transaction): Range | undefined {
  const ends: number[] = []
  for (const [at, map] of mapping.maps.entries()) {
    map.forEach((from, to) => {
      const node = docs[at]!.nodeAt(from)
      if (node?.nodeSize !== to - from || node.isText || node.isTextblock) return
      const earlier = mapping.slice(0, at).invert()
      ends.push(earlier.map(from), earlier.map(to))
    })
  }
  return ends.length ? { from: Math.min(...ends), to: Math.max(...ends) } : undefined
}

/** Whether only something about an embed was changed: a letter of a formula, or the width of a picture. */
function isEdited({ from, to }: Range, { before, doc, mapping }: Transaction): boolean {
  const embed = to - from === 1 ? before.nodeAt(from) : null
  const present = doc.nodeAt(mapping.map(from, -1))
  if (!isEmbed(embed) || present?.type !== embed.type) return false
  const words = embedText(embed).split(' ')
  return sizeOf(difference(words, embedText(present).split(' '))) * 2 < sizeOf(words)
}

/** The largest parts that lie in the range as a whole, such as a table or an item of a list, and the pieces of lines. */
function listParts(doc: Node, range: Range): string[] {
  const parts: Fragment[] = []
  const [from, to] = [outermost(doc, range.from, 'start'), outermost(doc, range.to, 'end')]
  doc.nodesBetween(from, to, (node, start) => {
    const isWhole = start >= from && start + node.nodeSize <= to
    if (isWhole) parts.push(Fragment.from(node))
    else if (node.isTextblock) {
      const end = Math.min(node.content.size, to - start - 1)
      parts.push(node.content.cut(Math.max(0, from - start - 1), end))
    }
    return !isWhole && !node.isTextblock
  })
  return parts.map(content => writePageHtml({ content })).filter(Boolean)
}

/** The position before or after all blocks that begin or end at this one. */
function outermost(doc: Node, position: number, side: 'start' | 'end'): number {
  const $position = doc.resolve(position)
  let { depth } = $position
  let outer = position
  while (depth > 0 && outer === $position[side](depth)) {
    outer = side === 'start' ? $position.before(depth) : $position.after(depth)
    depth--
  }
  return outer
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
  return difference(wordsOf(before), wordsOf(after))
}

/** Two words, or a certain length: Chinese, for example, has no blanks between words. */
function isText(text: string): boolean {
  return /\S\s+\S/.test(text) || text.length >= SHORTEST
}

function wordsOf(doc: Node): string[] {
  return textOf(doc).match(/\S+/g) ?? []
}

function textOf(doc: Node, from = 0, to = doc.content.size): string {
  return doc.textBetween(from, to, '\n', embedText)
}

function isEmbed(node: Node | null): node is Node {
  return node !== null && node.isLeaf && !node.isText
}

const embedTexts = new WeakMap<Node, string>()

/** What is stored of a formula, a picture or a link: "x ^ 2" for `x^2`. A field that still looks for a page says nothing. */
function embedText(embed: Node): string {
  const known = embed.attrs.id === 'new' ? ' ' : embedTexts.get(embed)
  if (known !== undefined) return known
  const values = Object.values(readAttributes(writePageHtml({ content: Fragment.from(embed) })))
  const text = ` ${values.join(' ').replace(/\b/g, ' ').replace(/\s+/g, ' ').trim()} `
  embedTexts.set(embed, text)
  return text
}

function sizeOf(words: readonly string[]): number {
  return words.reduce((size, word) => size + word.length, 0)
}
