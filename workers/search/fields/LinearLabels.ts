import type { SourceRecord } from './IndexFields'
import { textAt } from './readValues'

/**
 * Issues of Linear name their labels by id. The labels have records of their own, which are sent before the issues and
 * are no results themselves.
 */
export class LinearLabels {
  private readonly names = new Map<string, string>()

  /** Whether the record was a label. */
  learn(record: SourceRecord): boolean {
    if (!record.id.startsWith('linear_ALabel/')) return false
    this.names.set(record.id, textAt(record, 'name'))
    return true
  }

  nameOf(label: unknown): string | undefined {
    return typeof label === 'string' ? this.names.get(label) : textAt(label, 'name')
  }
}
