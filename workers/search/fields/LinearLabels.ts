import type { SourceRecord } from './IndexFields'
import { textAt } from './readValues'

/** Linear's issues know their labels by id. The labels' own records come first, and are no hits themselves. */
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
