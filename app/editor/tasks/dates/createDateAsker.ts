import type { Editor, Range } from '@tiptap/core'
import { addDays, isToday, startOfToday } from 'date-fns'
import { extractDate, toDayKey } from '@/shared/dates'
import { TASK_NODE } from '@/shared/pageHtml'
import type { QuickAddResult } from '@/shared/quickAdd'
import { namesOtherToday } from '@/shared/quickAdd/otherLanguages'
import type { Task } from '@/shared/records'
import { followChanges } from '../../followChanges'
import { isQuoted } from '../../marks/isQuoted'
import { taskOf } from '../taskOf'
import { dateMarksOf, typedDateOf } from './dateMarks'
import { dayOfHeading, headingAbove } from './dayOfHeading'
import { dropInheritedDate, isCaretIn } from './dropInheritedDate'
import { foundTaskBehind, isFound } from './foundLine'
import { hasInheritedDate } from './inheritedDates'
import { joinTypedDate, type TaskDates } from './joinTypedDate'
import type { Writing } from './writingOf'

const SHORTEST_PHRASE = 3
/**
 * Replaces a link or formula in the text that is parsed. It has the length 1, like the node, so that positions agree.
 */
const NO_LETTER = '\uFFFC'

/** An hour alone is meant on the given day. */
export type DateParser = (text: string, day?: string) => Promise<QuickAddResult | null>

/** The line of the caret or its beginning, and the words of the date there. They can stand in two places. */
interface Reading {
  text: string
  reply: QuickAddResult | null
  phrases: (Range & { phrase: string })[]
}

/**
 * Parses the text of the caret's task after somebody typed or deleted there, and offers the date in it. If questions
 * overlap, only the last answer counts.
 */
export function createDateAsker(editor: Editor, parse: DateParser): (writing: Writing) => Promise<void> {
  let lastQuestion = 0

  /** A date that ends where somebody types comes first: "gym friday" can be typed right before a line that stood there. */
  async function read(line: string, typedAt: number): Promise<Reading> {
    const heading = headingAbove(editor.state)
    const day = dayOfTask(editor) ?? (heading ? await dayOfHeading(heading, parse) : undefined)
    const readText = async (text: string): Promise<Reading> => {
      const reply = await parse(text, day)
      return { text, reply, phrases: phrasesOf(text, reply) }
    }
    const whole = await readText(line)
    if (typedAt < 0 || typedAt === line.length || isDateAt(typedAt, whole)) return whole
    const beginning = await readText(line.slice(0, typedAt))
    return isDateAt(typedAt, beginning) ? beginning : whole
  }

  return async writing => {
    const question = ++lastQuestion
    const asked = rangeToAsk(editor)
    if (!asked) return
    const line = editor.state.doc.textBetween(asked.from, asked.to, null, NO_LETTER)
    const caret = editor.state.selection.from - asked.from
    const typedAt = writing === 'typed' ? caret : -1
    const [reading, mapping] = await followChanges(editor, read(line, typedAt))
    const { text, reply, phrases } = reading
    if (!reply || editor.isDestroyed) return

    const tellsTime = reply.start || reply.names_day || reply.leaves_day_open
    const $end = editor.state.doc.resolve(mapping.map(asked.to, -1))
    // "Milch kaufen heute" below a line of today.
    const isStillToday = namesOtherToday(text) && isToday(extractDate(taskOf($end.parent)?.start) ?? 0)
    const keepsDay = !reply.start && (!reply.names_day || isStillToday)
    if (!isCaretIn(editor.state, $end.before())) {
      const isWhole = $end.parentOffset === $end.parent.content.size
      const change = tellsTime && isWhole && dropInheritedDate(editor.state, $end.before(), keepsDay)
      if (change) editor.view.dispatch(change)
      return
    }
    if (question !== lastQuestion) return

    const placeOf = (index: number, side?: number) => mapping.map(asked.from + index, side)
    const ranges = phrases.map(({ from, to }) => ({ from: placeOf(from), to: placeOf(to, -1) }))
    const isThere = ranges.every((range, at) => isStillThere(editor, range, phrases[at]!.phrase))
    const lastDate = typedDateOf(editor.state)
    const isNew = phrases.some(({ from, to }, at) => {
      const isWritten = from < caret && /^ ?$/.test(text.slice(to, caret))
      return isWritten || !isFound(editor.state, ranges[at]!)
    })
    if (isThere && isNew) {
      const end = placeOf(text.length)
      const takenAt = isDateAt(typedAt, reading) ? [end, placeOf(typedAt)] : [end]
      // "Friday" before the words of a line is its date, and "gym friday" a task of its own.
      const isFirst = phrases.some(({ from }) => from === 0)
      const dates = datesWith(datedTask(editor, isFirst), reply)
      editor.commands.setDecoration(ranges, { id: crypto.randomUUID(), ...dates }, takenAt)
    } else if (tellsTime) {
      const unknown = { id: crypto.randomUUID(), start: null, end: null, rrule: null, keepsDay }
      editor.commands.setDecoration([{ from: placeOf(0), to: placeOf(text.length) }], unknown, [])
    } else if (lastDate) editor.commands.removeDecoration(lastDate.suggestion.id)
  }
}

/** Together with the date that the task has. */
function datesWith(task: Task | null, { start, end, recurrence, leaves_day_open }: QuickAddResult): TaskDates {
  const typed = { start, end, rrule: recurrence ?? null }
  return task ? joinTypedDate(task, typed, !leaves_day_open) : typed
}

/** Null where its date is only that of the line above, or of a line that stood there and before which another is typed. */
function datedTask({ state }: Editor, isFirst = false): Task | null {
  const { $from } = state.selection
  const isOther = !isFirst && foundTaskBehind(state)?.attrs.start === $from.parent.attrs.start
  return isOther || hasInheritedDate(state, $from.before()) ? null : taskOf($from.parent)
}

/** The day that the task was given, unless it is over. An hour alone is meant there. */
function dayOfTask(editor: Editor): string | undefined {
  const { start, rrule } = datedTask(editor) ?? {}
  const day = extractDate(start)
  // Of what comes again it is the hour of all days, and not the next one of today.
  if (day && rrule) return toDayKey(addDays(new Date(), 1))
  return day && day >= startOfToday() ? toDayKey(day) : undefined
}

function phrasesOf(text: string, reply: QuickAddResult | null): Reading['phrases'] {
  const { start, parsed_text = '', parsed_elsewhere = '', parsed_at } = reply ?? {}
  if (!start || parsed_text.trim().length < SHORTEST_PHRASE) return []
  const phrases = [parsed_text, parsed_elsewhere].flatMap((words, place) => {
    const phrase = words.trim()
    // "Study friday for friday's exam".
    const from = parsed_at?.[place] ?? text.lastIndexOf(phrase)
    return phrase ? [{ phrase, from, to: from + phrase.length }] : []
  })
  // "#friday" is a label, not a date.
  return phrases.some(({ from }) => from < 0 || text[from - 1] === '#') ? [] : phrases
}

/** Whether somebody who types here types in the words of the date or beside them. One blank may lie between. */
function isDateAt(index: number, { text, phrases }: Reading): boolean {
  return index >= 0 && phrases.some(({ from, to }) => /^ ?$/.test(text.slice(index, from) + text.slice(to, index)))
}

/** The caret's task, from behind the words that were rejected. */
function rangeToAsk({ state }: Editor): Range | null {
  const { empty, $from } = state.selection
  if (!empty || $from.parent.type.name !== TASK_NODE) return null
  const rejected = dateMarksOf(state).filter(({ type, to }) => type === 'nonsuggestion' && to <= $from.end())
  return { from: Math.max($from.start(), ...rejected.map(({ to }) => to)), to: $from.end() }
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
