import { closeHistory, history, redoNoScroll, undoNoScroll } from '@tiptap/pm/history'
import type { Node, Schema } from '@tiptap/pm/model'
import { EditorState, Selection, type Command, type Transaction } from '@tiptap/pm/state'
import { Step } from '@tiptap/pm/transform'
import { createOthersWords } from './OthersWords'

/**
 * A page with its undo history, as text. The history of a running editor consists of objects that belong to that
 * editor.
 */
export interface PackedHistory {
  /** The page before the first change. */
  page: string
  changes: readonly string[]
  /** How many of the last changes had been undone. They can be redone. */
  undone: number
}

interface Change {
  /** The selection before the change. */
  selection: unknown
  steps: readonly Step[]
}

/**
 * The plugins of a page that no editor shows. Every editor has the same two under the same keys, so their states can be
 * carried over by `reconfigure`.
 */
const plugins = [history(), createOthersWords()]

export function createPageState(doc: Node): EditorState {
  return EditorState.create({ doc, plugins })
}

/** Null if there is nothing to undo. If the changes are longer than `mostCharacters`, the oldest are dropped. */
export function packHistory(state: EditorState, mostCharacters: number): PackedHistory | null {
  const shown = state.reconfigure({ plugins })
  const redone = [...repeat(redoNoScroll, shown)].filter(({ steps }) => steps.length)
  const all = redone.length ? pack(redone.at(-1)!.state, redone.length, shown.doc, mostCharacters) : null
  return all ?? pack(shown, 0, shown.doc, mostCharacters)
}

/**
 * `last` is the page with everything redone. From there the changes are collected by undoing one after another.
 *
 * Also null if undoing does not lead back to the page that was shown. That happens when others changed a text after it
 * had been undone here.
 */
function pack(last: EditorState, undone: number, shown: Node, mostCharacters: number): PackedHistory | null {
  const changes: string[] = []
  let room = mostCharacters
  let page = last.doc
  let leadsToShown = undone === 0
  for (const { state, steps } of repeat(undoNoScroll, last)) {
    if (!steps.length) continue
    const inverted = steps.map(({ step, before }) => step.invert(before)).reverse()
    const change = JSON.stringify({ steps: inverted, selection: state.selection } satisfies Change)
    room -= change.length
    if (room < 0) break
    changes.unshift(change)
    page = state.doc
    if (changes.length === undone) leadsToShown = page.eq(shown)
  }
  return changes.length && leadsToShown ? { page: JSON.stringify(page), changes, undone } : null
}

/** The page after everything that was undone has been redone. */
export function redoAll(state: EditorState): Node {
  return [...repeat(redoNoScroll, state.reconfigure({ plugins }))].at(-1)?.state.doc ?? state.doc
}

/** Repeats undo or redo until nothing is left, and answers the steps of each. */
function* repeat(command: Command, start: EditorState) {
  let state = start
  while (command(state)) {
    let transactions: readonly Transaction[] = []
    command(state, transaction => ({ state, transactions } = state.applyTransaction(transaction)))
    const steps = transactions.flatMap(({ steps, docs }) => steps.map((step, at) => ({ step, before: docs[at]! })))
    yield { state, steps }
  }
}

export function unpackHistory({ page, changes, undone }: PackedHistory, schema: Schema): EditorState {
  let state = createPageState(schema.nodeFromJSON(JSON.parse(page)))
  for (const text of changes) {
    const { selection, steps } = JSON.parse(text) as { selection: unknown; steps: unknown[] }
    state = state.apply(state.tr.setSelection(Selection.fromJSON(state.doc, selection)))
    const transaction = closeHistory(state.tr)
    for (const step of steps) transaction.step(Step.fromJSON(schema, step))
    state = state.apply(transaction)
  }
  for (let count = 0; count < undone; count++) undoNoScroll(state, transaction => (state = state.apply(transaction)))
  // What is typed next must not be joined with the last change, or one undo would remove both.
  return state.apply(closeHistory(state.tr))
}
