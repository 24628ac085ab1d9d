import { createTaskDateObject } from '../dates/dateObjects'
import { toDayKey } from '../dates/days'
import { labelPatterns } from '../labels'
import { extractLabels } from '../pageHtml/patterns/labels'
import type { QuickAddResult } from './QuickAddResult'
import { wholeDays } from './wholeDays'

/** The built-in parser: the first date of a line, and its labels. It knows no repetitions. */
export async function parseQuickAddText(text: string, now = new Date()): Promise<QuickAddResult> {
  const { findDatePhrases } = await import('./findDatePhrases')
  const [phrase] = findDatePhrases(text, now)
  const labels = extractLabels(text)
  if (!phrase) return { title: withoutLabels(text), labels }

  const { index, start, end } = phrase
  const dates = phrase.isTimed
    ? { start: createTaskDateObject(null, start), end: createTaskDateObject(null, end) }
    : { ...wholeDays(start, end), date: toDayKey(start) }
  return {
    title: withoutLabels(text.replace(phrase.text, '')) || text,
    labels,
    ...dates,
    recurrence: null,
    chronoMeta: { index, text: phrase.text, from: index, to: index + phrase.text.length },
  }
}

function withoutLabels(text: string): string {
  return text.replace(labelPatterns.label, '')
}
