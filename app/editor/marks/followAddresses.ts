import { combineTransactionSteps } from '@tiptap/core'
import type { MarkType } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, type Transaction } from '@tiptap/pm/state'
import { Transform } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { causeOf } from '../causeOf'
import { isWriting } from '../lists/JoinedLists'
import { changedPart } from '../paste/changedPart'
import { isPasted } from '../paste/pasting'
import { linksIn } from './linksIn'
import { linkWords } from './linkWords'
import { followName, goOnWithLink, linkName, type NewName } from './names'

interface Writing {
  /** What is read only together with the next change. */
  open: readonly Transaction[]
  name: NewName | null
}

/** Reads what somebody has written, at each letter. */
export function followAddresses(type: MarkType): Plugin {
  const key = new PluginKey<Writing>('followAddresses')
  let view: EditorView | undefined
  // The browser writes on in the letters that it composes. In another link it would lose its place.
  const isOpen = (change: Transaction) =>
    view?.composing || change.getMeta('composition') !== undefined || endsInSign(change)

  return new Plugin<Writing>({
    key,
    state: {
      init: () => ({ open: [], name: null }),
      apply: (change, { open, name }, before) => ({
        open: isOpen(change) ? [...open, change] : [],
        // A pasted name is whole.
        name: isMade(change) && !change.getMeta(key) ? followName(change, name, before, type) : null,
      }),
    },
    appendTransaction(changes, before, state) {
      if (changes.some(isOpen) || !changes.every(isMade)) return null
      const { open, name } = key.getState(before)!
      const newName = key.getState(state)!.name ?? (open.length > 0 ? name : null)
      const all = [...open, ...changes]
      const change = combineTransactionSteps(all[0]!.before, all)
      const { doc, selection, storedMarks, tr } = state
      const wasPasted = isPasted(causeOf(changes[0]!))
      const linked = wasPasted ? new Transform(doc) : tr
      if (newName) linkName(linked, newName)
      else {
        // Behind a link that was just made one writes outside.
        if (!before.storedMarks) goOnWithLink(linked, change, type)
        linkWords(linked, change, type, wasPasted)
      }
      const { from, to } = changedPart(doc, linked.doc)
      if (from === to) return null
      // Hundreds of steps would keep the person waiting.
      if (wasPasted) {
        tr.replace(from, to, linked.doc.slice(from, to)).setSelection(Selection.fromJSON(tr.doc, selection.toJSON()))
      }
      return tr.setStoredMarks(storedMarks).setMeta(key, wasPasted)
    },
    props: {
      // At a line's end the caret has nowhere to go, but leaves the name.
      handleKeyDown({ state, dispatch }, { key: pressed }) {
        const isLeft = key.getState(state)!.name && /^(?:ArrowRight|End)$/.test(pressed)
        if (isLeft) dispatch(state.tr.setSelection(state.selection))
        return false
      },
      handleDOMEvents: {
        compositionstart(own) {
          view = own
          const { doc, selection, tr } = view.state
          const isAtEnd = linksIn(doc, selection.from, selection.to, type).at(-1)?.to === selection.to
          // Over the end of a link the browser would write the first letter twice.
          if (isAtEnd) view.dispatch(tr.deleteSelection().setMeta('composition', true))
        },
        compositionend: own => void setTimeout(() => own.isDestroyed || own.dispatch(own.state.tr)),
      },
    },
  })
}

/** Whether somebody writes, moves the caret or leaves the page. Code, and what is pasted back, is not read. */
function isMade(change: Transaction): boolean {
  const cause = causeOf(change)
  const isFinished = cause.getMeta('paste') === true && !cause.getMeta('uiEvent')
  return !change.docChanged || (isWriting(cause) && !isFinished)
}

/** The sign may end a marked text, which the engine reads next, and only if nothing else has changed. */
function endsInSign(change: Transaction): boolean {
  const written = isPasted(change) ? null : change.changedRange()
  return written !== null && /[$*=[_`~]$/.test(change.doc.textBetween(written.from, written.to))
}
