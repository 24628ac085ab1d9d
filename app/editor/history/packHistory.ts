import { closeHistory, history, redoNoScroll, undoNoScroll } from '@tiptap/pm/history'
import type { Node, Schema } from '@tiptap/pm/model'
import { EditorState, Selection, type Command, type Transaction } from '@tiptap/pm/state'
import { Step } from '@tiptap/pm/transform'
import { createOthersWords } from './OthersWords'

/** A page with what can be undone and redone in it, as text: an editor and its kinds of nodes go with their view. */
export interface PackedHistory {
  /** The page before the first of its changes. */
  page: string
  changes: readonly string[]
  /** How many of the last changes are undone. */
  undone: number
}

interface Change {
  /** Before it. */
  selection: unknown
  steps: readonly Step[]
}

/** All that a page's state needs while no editor shows it. One that does takes these two over by their names. */
const plugins = [history(), createOthersWords()]

export function createPageState(doc: Node): EditorState {
  return EditorState.create({ doc, plugins })
}

/** Null where nothing can be undone. Of many large changes the last ones are kept. */
export function packHistory(state: EditorState, mostCharacters: number): PackedHistory | null {
  const shown = state.reconfigure({ plugins })
  const redone = [...repeat(redoNoScroll, shown)].filter(({ steps }) => steps.length)
  const all = redone.length ? pack(redone.at(-1)!.state, redone.length, shown.doc, mostCharacters) : null
  return all ?? pack(shown, 0, shown.doc, mostCharacters)
}

/** Null also where undoing does not lead back to the shown page, since others have changed what was undone. */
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

/** The page with everything that was undone in it. */
export function redoAll(state: EditorState): Node {
  return [...repeat(redoNoScroll, state.reconfigure({ plugins }))].at(-1)?.state.doc ?? state.doc
}

/** Undoes or redoes all that there is, one change after another. */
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
  // What is typed next is a change of its own.
  return state.apply(closeHistory(state.tr))
}
