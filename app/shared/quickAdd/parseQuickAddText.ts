import { formatISO } from 'date-fns'
import { labelPatterns } from '../labels'
import { extractLabels } from '../pageHtml/patterns/labels'
import { answerQuickadd } from './answerQuickadd'
import { normalizeQuickAddResult } from './normalizeQuickAddResult'
import type { QuickaddOptions, QuickAddResult } from './QuickAddResult'

const american: QuickaddOptions = { pm_bias: true, date_format: 'US' }

/** The built-in parser answers as the assistant and the backend do, where neither can be asked. */
export function parseQuickAddText(text: string, now = new Date(), options = american): QuickAddResult {
  const result = normalizeQuickAddResult(answerQuickadd({ data: text, ts: formatISO(now), ...options }))
  return { ...result, title: result.title.replace(labelPatterns.label, '') || text, labels: extractLabels(text) }
}
