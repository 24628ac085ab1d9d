import type { QueryOptions } from '@/shared/bus/requests/search'
import { SearchIndex } from '@/shared/constants'
import { labelPatterns } from '@/shared/labels'
import { prepareNLPQuery } from './prepareNLPQuery'

export interface QueryLabel {
  label: string
  /** The label ends the query, so the person may still be typing it. */
  partial: boolean
}

export interface PreparedQuery {
  query: string
  /** As it was typed, to be compared with names. */
  typed: string
  labels: QueryLabel[]
  /** The day that the query names, as "yyyyMMdd". */
  date?: string
  /** Whether the query says nothing else. */
  dateOnly?: boolean
}

export function prepareQuery(text: string, options: QueryOptions): PreparedQuery {
  if (options.entity === SearchIndex.COMMANDS) {
    const query = text.replace(/^>/, '').trim()
    return { query, typed: query, labels: [] }
  }
  if (options.assistant) return { query: text, typed: text, labels: [] }

  const labels = [...text.matchAll(labelPatterns.labelInText)].map(match => ({
    label: match[1]!,
    partial: match.index + match[0].length === text.length,
  }))
  return { query: text, typed: text, labels, ...prepareNLPQuery(text, options) }
}
