import type { Editor, Range } from '@tiptap/core'
import { addDays, startOfToday } from 'date-fns'
import { extractDate, toDayKey } from '@/shared/dates'
import { TASK_NODE } from '@/shared/pageHtml'
import type { QuickAddResult } from '@/shared/quickAdd'
import type { Task } from '@/shared/records'
import { followChanges } from '../../followChanges'
import { isQuoted } from '../../marks/isQuoted'
import { wordBefore } from '../../wordBefore'
import { taskOf } from '../taskOf'
import { dateMarksOf, typedDateOf } from './dateMarks'
import { dropInheritedDate, isCaretIn } from './dropInheritedDate'
import { hasInheritedDate } from './inheritedDates'
import { joinTypedDate, type TaskDates } from './joinTypedDate'

const SHORTEST_PHRASE = 3
/**
 * Replaces a link or formula in the text that is parsed. It has the length 1, like the node, so that positions agree.
 */
const NO_LETTER = '\uFFFC'

/** An hour alone is meant on the given day. */
export type DateParser = (text: string, day?: string) => Promise<QuickAddResult | null>

/**
 * Parses the text of the task up to the caret, with the whole word there, and offers the date in it. If questions
 * overlap, only the last answer counts.
 */
export function createDateAsker(editor: Editor, parse: DateParser): () => Promise<void> {
  let lastQuestion = 0

  /** The rest of a word can be the "am" behind a 7 that was a 6, or the "buy milk" before which somebody writes. */
  async function read(text: string, upToCaret: string): Promise<QuickAddResult | null> {
    const day = dayOfTask(editor)
    const reply = await parse(text, day)
    return reply?.start || reply?.names_day || text === upToCaret ? reply : parse(upToCaret, day)
  }

  return async () => {
    const question = ++lastQuestion
    const asked = rangeToAsk(editor)
    if (!asked) return
    const text = editor.state.doc.textBetween(asked.from, asked.to, null, NO_LETTER)
    const upToCaret = text.slice(0, editor.state.selection.from - asked.from)
    const [reply, mapping] = await followChanges(editor, read(text, upToCaret))
    if (!reply || editor.isDestroyed) return

    const $end = editor.state.doc.resolve(mapping.map(asked.to, -1))
    if (!isCaretIn(editor.state, $end.before())) {
      const isWhole = $end.parentOffset === $end.parent.content.size
      const change = (reply.start || reply.names_day) && isWhole && dropInheritedDate(editor.state, $end.before())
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
    // What is written before a date leaves it as it is.
    const former = typedDateOf(editor.state)
    if (former && former.to > editor.state.selection.to) return
    const range = { from: mapping.map(asked.from), to: mapping.map(asked.to) }
    const unknown = { id: crypto.randomUUID(), start: null, end: null, rrule: null }
    if (reply.names_day) editor.commands.setDecoration([range], unknown)
    else if (former) editor.commands.removeDecoration(former.suggestion.id)
  }
}

/** Together with the date that the task has. One that it only got from the line above is none of its own. */
function datesWith(editor: Editor, { start, end, recurrence, leaves_day_open }: QuickAddResult): TaskDates {
  const typed = { start, end, rrule: recurrence ?? null }
  const task = datedTask(editor)
  return task ? joinTypedDate(task, typed, !leaves_day_open) : typed
}

function datedTask({ state }: Editor): Task | null {
  const { $from } = state.selection
  return hasInheritedDate(state, $from.before()) ? null : taskOf($from.parent)
}

/** The day that the task was given, unless it is over. An hour alone is meant there. */
function dayOfTask(editor: Editor): string | undefined {
  const { start, rrule } = datedTask(editor) ?? {}
  const day = extractDate(start)
  // Of what comes again it is the hour of all days, and not the next one of today.
  if (day && rrule) return toDayKey(addDays(new Date(), 1))
  return day && day >= startOfToday() ? toDayKey(day) : undefined
}

/** The words of the date. They can stand in two places. */
function phrasesOf({ start, parsed_text = '', parsed_elsewhere = '' }: QuickAddResult): string[] {
  if (!start || parsed_text.trim().length < SHORTEST_PHRASE) return []
  return [parsed_text, parsed_elsewhere].map(phrase => phrase.trim()).filter(Boolean)
}

/** With the whole word at the caret. */
function rangeToAsk({ state }: Editor): Range | null {
  const { empty, $from } = state.selection
  if (!empty || $from.parent.type.name !== TASK_NODE) return null
  const rejected = dateMarksOf(state).filter(({ type, to }) => type === 'nonsuggestion' && to <= $from.pos)
  const behind = $from.parent.textBetween($from.parentOffset, $from.parent.content.size, null, ' ')
  const restOfWord = wordBefore($from) ? behind.split(/\s/)[0]!.length : 0
  return { from: Math.max($from.start(), ...rejected.map(({ to }) => to)), to: $from.pos + restOfWord }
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
