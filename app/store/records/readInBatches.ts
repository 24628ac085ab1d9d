export interface BatchSource<Row> {
  /** The records behind an id, in the order of their ids. */
  list(after: string | null, limit: number): Promise<Row[]>
  listIds(): Promise<string[]>
}

/** Most vaults have fewer: their lists do not change while they are looked at. */
const FIRST_BATCH = 250
/** Few enough that a save can pass, a frame be drawn, and the memory of one batch serve the next. */
const BATCH = 50
/** One for each who has a hand in a batch: the browser's engine, the worker and the window. */
const AHEAD = 3

/**
 * A whole table in the order of its ids. Each batch begins behind the last record of the one before, so none is
 * missed. The ids only tell where the next ones are likely to begin, so that they can be asked for early.
 */
export async function* readInBatches<Row extends { id: string }>(
  source: BatchSource<Row>,
): AsyncGenerator<Row[], void> {
  const asked = new Map<string, Promise<Row[]>>()
  function ask(after: string): Promise<Row[]> {
    const batch = asked.get(after) ?? source.list(after, BATCH)
    // Whoever needs it hears of a failure.
    batch.catch(() => {})
    asked.set(after, batch)
    return batch
  }

  let batch = await source.list(null, FIRST_BATCH)
  let ids: string[] | undefined
  while (batch.length > 0) {
    const last = batch.at(-1)!.id
    const next = ask(last)
    const position = ids?.indexOf(last) ?? -1
    for (let step = 1; position >= 0 && step < AHEAD; step++) {
      const later = ids?.[position + step * BATCH]
      if (later) void ask(later)
    }
    yield batch
    if (batch.length >= FIRST_BATCH) ids ??= await source.listIds()
    batch = await next
    asked.delete(last)
  }
}
