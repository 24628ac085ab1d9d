import type { Range } from '@tiptap/core'
import { PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import type { Dated } from '@/shared/dates'
import { TASK_NODE } from '@/shared/pageHtml'

/** The date and repetition that a phrase such as "every Monday" stands for. A day that cannot be told has no start. */
export interface DateSuggestion extends Dated {
  id: string
  rrule: string | null
  /** "At 6" can be in the morning and in the evening, but is on the day of the line above. */
  keepsDay?: boolean
}

/**
 * A date that is being offered, or one that the person rejected. After a rejected phrase only the text behind it is
 * searched.
 */
export type DateMarkClass = 'date-decoration' | 'nonsuggestion'

/**
 * The words of a date. If they stand in two places, as in "tomorrow call Ann at 5", each has a mark with the same
 * suggestion.
 */
export interface DateMark extends Range {
  type: DateMarkClass
  phrase: string
  suggestion: DateSuggestion
  /** Where Enter takes the date. Elsewhere it makes two lines. */
  takenAt: readonly number[]
}

/**
 * The marks are kept beside the page, so they are neither saved nor undone. A transaction can carry a new list of them.
 */
export const dateMarksKey = new PluginKey<readonly DateMark[]>('dateDecoration')

export function dateMarksOf(state: EditorState): readonly DateMark[] {
  return dateMarksKey.getState(state) ?? []
}

/** The date in the words of the caret's task, also where it is not offered. Of words in two places, the last ones. */
export function typedDateOf(state: EditorState): DateMark | undefined {
  return dateMarksOf(state).findLast(({ type }) => type === 'date-decoration')
}

export function offerOf(state: EditorState): DateMark | undefined {
  const mark = typedDateOf(state)
  return mark?.takenAt.includes(state.selection.from) ? mark : undefined
}

export function marksOfDate(marks: readonly DateMark[], suggestionId?: string): DateMark[] {
  return marks.filter(({ suggestion }) => suggestion.id === suggestionId)
}

/**
 * Moves the marks along with the text. All marks of a date are removed when some of its words change, and an offer also
 * when the caret leaves the task.
 */
export function followDateMarks(transaction: Transaction, marks: readonly DateMark[]): readonly DateMark[] {
  const given = transaction.getMeta(dateMarksKey) as readonly DateMark[] | undefined
  if (given) return given
  if (marks.length === 0) return marks

  const { doc, mapping, selection } = transaction
  const isInTask = selection.empty && selection.$from.parent.type.name === TASK_NODE
  const kept = marks
    .map(mark => ({
      ...mark,
      from: mapping.map(mark.from),
      to: mapping.map(mark.to, -1),
      takenAt: mark.takenAt.map(place => mapping.map(place)),
    }))
    .filter(({ from, to, phrase }) => from < to && doc.textBetween(from, to, '\n') === phrase)
    .filter(({ type, from }) => type === 'nonsuggestion' || (isInTask && doc.resolve(from).sameParent(selection.$from)))
  return kept.filter(({ suggestion: { id } }) => marksOfDate(kept, id).length === marksOfDate(marks, id).length)
}

export function drawOffer(state: EditorState): DecorationSet | null {
  const offered = marksOfDate(dateMarksOf(state), offerOf(state)?.suggestion.id)
  const drawn = offered.map(({ from, to, type }) => Decoration.inline(from, to, { class: type }))
  return drawn.length ? DecorationSet.create(state.doc, drawn) : null
}
