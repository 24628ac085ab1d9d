import { combineTransactionSteps } from '@tiptap/core'
import type { MarkType } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, Transform } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { causeOf } from '../causeOf'
import { isWriting } from '../lists/JoinedLists'
import { isPasted } from '../paste/pasting'
import { isAddressOf } from './addresses'
import { linksIn } from './linksIn'
import { linkWords } from './linkWords'
import { MarkedPart } from './MarkedPart'
import { giveName, goOnWithLink } from './names'

/** What is read only together with the next change, and the state before it. */
interface Unread {
  former: EditorState
  changes: readonly Transaction[]
}

/** Reads what somebody has written, at each letter. */
export function followAddresses(type: MarkType): Plugin {
  const key = new PluginKey<Unread | null>('followAddresses')
  let view: EditorView | undefined
  // The browser writes on in the letters that it composes. In another link it would lose its place.
  const isOpen = (change: Transaction) =>
    view?.composing || change.getMeta('composition') !== undefined || endsInSign(change)

  return new Plugin<Unread | null>({
    key,
    state: {
      init: () => null,
      apply(change, unread, before) {
        if (!isOpen(change)) return null
        return { former: unread?.former ?? before, changes: [...(unread?.changes ?? []), change] }
      },
    },
    appendTransaction(last, before, state) {
      if (last.some(isOpen) || !last.every(isMade)) return null
      const { former, changes } = key.getState(before) ?? { former: before, changes: [] }
      const change = combineTransactionSteps(former.doc, [...changes, ...last])
      const { storedMarks, tr } = state
      const wasPasted = isPasted(causeOf(last[0]!))
      unlinkCode(tr, change, type)
      if (change.changedRange() && !giveName(tr, change, former, type, wasPasted)) {
        // Behind a link that was just made one writes outside.
        if (!former.storedMarks) goOnWithLink(tr, change, type)
        const linked = wasPasted ? new Transform(tr.doc) : tr
        linkWords(linked, change, type)
        if (wasPasted && linked.docChanged) tr.step(MarkedPart.between(tr.doc, linked.doc))
        // The browser leaves the link of a deleted letter to the next one, and its address has changed by now.
        if (tr.docChanged) tr.setStoredMarks(storedMarks && type.removeFromSet(storedMarks))
      }
      return tr.docChanged || tr.storedMarksSet ? tr : null
    },
    props: {
      // At a line's end the caret has nowhere to go, but leaves the name.
      handleKeyDown({ state, dispatch }, { key: pressed }) {
        const isNaming = type.isInSet(state.storedMarks ?? [])
        if (isNaming && /^(?:ArrowRight|End)$/.test(pressed)) dispatch(state.tr.removeStoredMark(type))
        return false
      },
      handleDOMEvents: {
        compositionstart(own) {
          view = own
          const { doc, selection, tr } = view.state
          const { $from, $to, from, to } = selection
          const isAtEnd = $from.sameParent($to) && linksIn(doc, from, to, type).at(-1)?.to === to
          // Over the end of a link the browser would write the first letter twice. For several lines see `typeBlank`.
          if (isAtEnd) view.dispatch(tr.deleteSelection().setMeta('composition', true))
        },
        compositionend: own => void setTimeout(() => own.isDestroyed || own.dispatch(own.state.tr)),
      },
    },
  })
}

/** An address that is marked as code is a link no longer. */
function unlinkCode(tr: Transform, change: Transform, type: MarkType): void {
  for (const step of change.steps) {
    if (!(step instanceof AddMarkStep) || step.mark.type.name !== 'code') continue
    const addresses = linksIn(tr.doc, step.from, step.to, type).filter(isAddressOf)
    for (const { from, to, link } of addresses) tr.removeMark(from, to, link)
  }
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
