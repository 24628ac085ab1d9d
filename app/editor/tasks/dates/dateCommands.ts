import type { Command, Range } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { sortBy } from 'lodash-es'
import { formatStoredDate } from '@/shared/dates'
import {
  dateMarksKey,
  dateMarksOf,
  marksOfDate,
  type DateMark,
  type DateMarkClass,
  type DateSuggestion,
} from './dateMarks'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    dateDecoration: {
      /** Marks the words as a date that Enter accepts at these places, instead of the former one. */
      setDecoration: (ranges: Range[], suggestion: DateSuggestion, takenAt: number[]) => ReturnType
      replaceDecoration: (suggestionId: string, type: DateMarkClass) => ReturnType
      removeDecoration: (suggestionId: string) => ReturnType
      /** Sets the date of the task and removes the words. */
      acceptSuggestion: (suggestionId: string) => ReturnType
    }
  }
}

function changeMarks(change: (marks: readonly DateMark[]) => DateMark[]): Command {
  return ({ editor, tr }) => Boolean(tr.setMeta(dateMarksKey, change(dateMarksOf(editor.state))))
}

const setDecoration =
  (ranges: Range[], suggestion: DateSuggestion, takenAt: number[]): Command =>
  props => {
    const offer = ranges.map(({ from, to }): DateMark => {
      return { from, to, type: 'date-decoration', phrase: props.tr.doc.textBetween(from, to), suggestion, takenAt }
    })
    return changeMarks(marks => [...marks.filter(({ type }) => type === 'nonsuggestion'), ...offer])(props)
  }

const replaceDecoration = (id: string, type: DateMarkClass) =>
  changeMarks(marks => marks.map(mark => (mark.suggestion.id === id ? { ...mark, type } : mark)))

const removeDecoration = (id: string) => changeMarks(marks => marks.filter(({ suggestion }) => suggestion.id !== id))

/**
 * A separate undo step, so that undo brings back the words and nothing else. Of a task that is only "mon 9-17" they stay:
 * nothing else would be left of it.
 */
const acceptSuggestion =
  (id: string): Command =>
  props => {
    const { editor, tr } = props
    const marks = marksOfDate(dateMarksOf(editor.state), id)
    const [mark] = marks
    if (!mark) return false

    const { start, end, rrule } = mark.suggestion
    const task = tr.doc.resolve(mark.from).before()
    const dates = { start: formatStoredDate(start), end: formatStoredDate(end), rrule }
    for (const [name, value] of Object.entries(dates)) tr.setNodeAttribute(task, name, value)
    closeHistory(tr)
    if (saysOnlyWhen(tr.doc.nodeAt(task)!, mark)) return removeDecoration(id)(props)
    for (const words of sortBy(marks, ({ from }) => -from)) deleteWords(tr, words)
    return true
  }

/** Whether the task says nothing but a date with a figure in it. */
function saysOnlyWhen({ content }: Node, { phrase }: DateMark): boolean {
  const rest = content.textBetween(0, content.size, null, '\uFFFC').replace(phrase, '')
  return /\d/.test(phrase) && /^[\s\p{P}]*$/u.test(rest)
}

/** "Call tomorrow Ana" must not keep two blanks. */
function deleteWords(tr: Transaction, words: Range): void {
  const { from, to } = withBrackets(tr.doc, words)
  const $from = tr.doc.resolve(from)
  const blankBefore = $from.nodeBefore?.text?.endsWith(' ') ? 1 : 0
  const blankBehind = $from.parentOffset === 0 && tr.doc.resolve(to).nodeAfter?.text?.startsWith(' ') ? 1 : 0
  tr.delete(from - blankBefore, to + blankBehind)
}

/** In "Call Ana (tomorrow)" the brackets are removed too. */
function withBrackets(doc: Node, { from, to }: Range): Range {
  const { nodeBefore } = doc.resolve(from)
  const { nodeAfter } = doc.resolve(to)
  const hasBrackets = nodeBefore?.text?.endsWith('(') && nodeAfter?.text?.startsWith(')')
  return hasBrackets ? { from: from - 1, to: to + 1 } : { from, to }
}

export const dateCommands = { setDecoration, replaceDecoration, removeDecoration, acceptSuggestion }
