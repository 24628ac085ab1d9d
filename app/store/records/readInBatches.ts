export interface BatchSource<Row> {
  /** The records behind an id, in the order of their ids. */
  list(after: string | null, limit: number): Promise<Row[]>
  listIds(): Promise<string[]>
}

/** Large enough for most vaults: their lists appear whole, and do not grow while somebody looks at them. */
export const FIRST_BATCH = 250
/** Small, so that a save gets its turn between two batches, and the window can draw. */
const BATCH = 50
/**
 * Batches that are asked for at once: the browser's engine reads one while the worker prepares another and the window
 * takes in a third.
 */
const AHEAD = 3

/**
 * Reads a whole table in the order of its ids. Each batch begins after the last record of the one before, so a record
 * that is added or deleted meanwhile shifts nothing. To ask for batches ahead of time, it guesses from a list of the
 * ids where they will begin; a wrong guess costs only time.
 */
export async function* readInBatches<Row extends { id: string }>(
  source: BatchSource<Row>,
): AsyncGenerator<Row[], void> {
  const asked = new Map<string, Promise<Row[]>>()
  function ask(after: string): Promise<Row[]> {
    const batch = asked.get(after) ?? source.list(after, BATCH)
    // This batch may fail before anybody waits for it, which would be reported as an unhandled error. Whoever waits for
    // it later still gets the error.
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
