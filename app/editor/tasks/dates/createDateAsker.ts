import type { Editor, Range } from '@tiptap/core'
import { TASK_NODE } from '@/shared/pageHtml'
import type { QuickAddResult } from '@/shared/quickAdd'
import { followChanges } from '../../followChanges'
import { isQuoted } from '../../marks/isQuoted'
import { taskOf } from '../taskOf'
import { dateMarksOf, offerOf } from './dateMarks'
import { dropInheritedDate, isCaretIn } from './dropInheritedDate'
import { hasInheritedDate } from './inheritedDates'
import { joinTypedDate, type TaskDates } from './joinTypedDate'

const SHORTEST_PHRASE = 3
/**
 * Replaces a link or formula in the text that is parsed. It has the length 1, like the node, so that positions agree.
 */
const NO_LETTER = '\uFFFC'

export type DateParser = (text: string) => Promise<QuickAddResult | null>

/**
 * Parses the text of the task up to the caret and offers the date in it. If questions overlap, only the last answer
 * counts.
 */
export function createDateAsker(editor: Editor, parse: DateParser): () => Promise<void> {
  let lastQuestion = 0

  return async () => {
    const question = ++lastQuestion
    const asked = rangeToAsk(editor)
    if (!asked) return
    const text = editor.state.doc.textBetween(asked.from, asked.to, null, NO_LETTER)
    const [reply, mapping] = await followChanges(editor, parse(text))
    if (!reply || editor.isDestroyed) return

    const $end = editor.state.doc.resolve(mapping.map(asked.to, -1))
    if (!isCaretIn(editor.state, $end.before())) {
      const isWhole = $end.parentOffset === $end.parent.content.size
      const change = reply.start && isWhole && dropInheritedDate(editor.state, $end.before())
      if (change) editor.view.dispatch(change)
      return
    }
    if (question !== lastQuestion) return

    const ranges = phrasesOf(reply).map(phrase => {
      const index = text.lastIndexOf(phrase)
      const range = { from: mapping.map(asked.from + index), to: mapping.map(asked.from + index + phrase.length, -1) }
      // "#friday" is a label, not a date.
      return index >= 0 && text[index - 1] !== '#' && isStillThere(editor, range, phrase) ? range : null
    })
    if (ranges.length > 0 && ranges.every(range => range !== null)) {
      editor.commands.setDecoration(ranges, { id: crypto.randomUUID(), ...datesWith(editor, reply) })
      return
    }
    const offer = offerOf(editor.state)
    if (offer && offer.to <= mapping.map(asked.to)) editor.commands.removeDecoration(offer.suggestion.id)
  }
}

/** Together with the date that the task has. One that it only got from the line above is none of its own. */
function datesWith({ state }: Editor, { start, end, recurrence, leaves_day_open }: QuickAddResult): TaskDates {
  const { $from } = state.selection
  const typed = { start, end, rrule: recurrence ?? null }
  const task = hasInheritedDate(state, $from.before()) ? null : taskOf($from.parent)
  return task ? joinTypedDate(task, typed, !leaves_day_open) : typed
}

/** The words of the date. They can stand in two places. */
function phrasesOf({ start, parsed_text = '', parsed_elsewhere = '' }: QuickAddResult): string[] {
  if (!start || parsed_text.trim().length < SHORTEST_PHRASE) return []
  return [parsed_text, parsed_elsewhere].map(phrase => phrase.trim()).filter(Boolean)
}

function rangeToAsk({ state }: Editor): Range | null {
  const { empty, $from } = state.selection
  if (!empty || $from.parent.type.name !== TASK_NODE) return null
  const rejected = dateMarksOf(state).filter(({ type, to }) => type === 'nonsuggestion' && to <= $from.pos)
  return { from: Math.max($from.start(), ...rejected.map(({ to }) => to)), to: $from.pos }
}

/**
 * Whether the words of the date are still there. The text may have changed before the answer came, and accepting the
 * date would delete other words. Words that were rejected meanwhile do not count either.
 */
function isStillThere(editor: Editor, { from, to }: Range, phrase: string): boolean {
  const { doc } = editor.state
  const open = rangeToAsk(editor)
  if (!open || from < open.from || from >= to || to > editor.state.selection.$from.end()) return false
  return !isQuoted(doc, from, to) && doc.textBetween(from, to) === phrase
}
