/**
 * Merges a change into what is stored, also in records within records: whoever saves one setting does not know the
 * others. Lists, dates and null replace what was there.
 */
export function mergeRecords<Row extends object>(change: Row, stored: object | null | undefined): Row {
  const merged: Record<string, unknown> = { ...stored }
  for (const [field, value] of Object.entries(change)) {
    if (value === undefined) continue
    const before = merged[field]
    merged[field] = isPlainObject(value) && isPlainObject(before) ? mergeRecords(value, before) : value
  }
  return merged as Row
}

function isPlainObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype
}
