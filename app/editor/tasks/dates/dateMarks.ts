import type { Range } from '@tiptap/core'
import { PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import type { Dated } from '@/shared/dates'
import { TASK_NODE } from '@/shared/pageHtml'

/** The date and repetition that a phrase such as "every Monday" stands for. */
export interface DateSuggestion extends Dated {
  id: string
  rrule: string | null
}

/**
 * A date that is being offered, or one that the person rejected. After a rejected phrase only the text behind it is
 * searched.
 */
export type DateMarkClass = 'date-decoration' | 'nonsuggestion'

export interface DateMark extends Range {
  type: DateMarkClass
  phrase: string
  suggestion: DateSuggestion
}

/**
 * The marks are kept beside the page, so they are neither saved nor undone. A transaction can carry a new list of them.
 */
export const dateMarksKey = new PluginKey<readonly DateMark[]>('dateDecoration')

export function dateMarksOf(state: EditorState): readonly DateMark[] {
  return dateMarksKey.getState(state) ?? []
}

export function offerOf(state: EditorState): DateMark | undefined {
  return dateMarksOf(state).find(({ type }) => type === 'date-decoration')
}

/**
 * Moves the marks along with the text. A mark is removed when its words change, and an offer also when the caret leaves
 * the task.
 */
export function followDateMarks(transaction: Transaction, marks: readonly DateMark[]): readonly DateMark[] {
  const given = transaction.getMeta(dateMarksKey) as readonly DateMark[] | undefined
  if (given) return given
  if (marks.length === 0) return marks

  const { doc, mapping, selection } = transaction
  const isInTask = selection.empty && selection.$from.parent.type.name === TASK_NODE
  return marks
    .map(mark => ({ ...mark, from: mapping.map(mark.from), to: mapping.map(mark.to, -1) }))
    .filter(({ from, to, phrase }) => from < to && doc.textBetween(from, to, '\n') === phrase)
    .filter(({ type, from }) => type === 'nonsuggestion' || (isInTask && doc.resolve(from).sameParent(selection.$from)))
}

export function drawOffer(state: EditorState): DecorationSet | null {
  const offer = offerOf(state)
  return offer
    ? DecorationSet.create(state.doc, [Decoration.inline(offer.from, offer.to, { class: offer.type })])
    : null
}
