import { formatISO } from 'date-fns'
import { normalizeQuickAddResult } from './normalizeQuickAddResult'
import { parseQuickAddText } from './parseQuickAddText'
import type { QuickaddOptions, QuickAddResult } from './QuickAddResult'

export interface QuickaddQuestion {
  data: string
  /** The moment to which words like "tomorrow" refer. */
  ts: string
  options: QuickaddOptions
}

/** Answers nothing where it is not to be asked. */
export type QuickaddParser = (question: QuickaddQuestion) => Promise<object | null>

export interface NlpSurroundings {
  dateTimeOptions: () => Promise<{ timeFormat?: string; dateFormat?: string } | null>
  /** The best one first. */
  parsers: QuickaddParser[]
}

/** Takes a typed line apart with the best parser that answers; the built-in one always does. */
export class NlpService {
  constructor(private readonly surroundings: NlpSurroundings) {}

  async quickAdd(text: string, now = new Date(), day?: string): Promise<QuickAddResult> {
    if (!text) return { title: text, labels: [] }

    const { dateTimeOptions, parsers } = this.surroundings
    const { timeFormat, dateFormat } = (await dateTimeOptions()) ?? {}
    const options = { pm_bias: timeFormat === 'HOUR_12', date_format: dateFormat === 'EU' ? 'EU' : 'US', day }
    const question = { data: text, ts: formatISO(now).split('+')[0]!, options }
    for (const parse of parsers) {
      try {
        const reply = await parse(question)
        if (reply) return normalizeQuickAddResult(reply)
      } catch (error) {
        console.error('A parser of dates failed', error)
      }
    }
    return parseQuickAddText(text, now, options)
  }
}
