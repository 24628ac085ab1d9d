/*
 * Changes a table of 1000 ids while `readInBatches` reads it, and expects the ids as they are
 * after the change.
 */
import { expect, test } from 'vitest'
import { readInBatches } from './readInBatches'

/**
 * Padding makes text order equal number order; `00700+` sorts between `00700` and `00701`.
 */
const idOf = (number: number) => String(number).padStart(5, '0')

test.each([
  { name: 'stays as it is', change: () => {} },
  { name: 'gets a record', change: (ids: Set<string>) => void ids.add(`${idOf(700)}+`) },
  { name: 'loses the one behind which a batch was to begin', change: (ids: Set<string>) => void ids.delete(idOf(699)) },
])('a table that $name while it is read comes whole and in order', async ({ change }) => {
  const ids = new Set(Array.from({ length: 1000 }, (_, index) => idOf(index)))
  const listIds = () => [...ids].sort()
  const batches = readInBatches({
    list: (after, limit) =>
      Promise.resolve(
        listIds()
          .filter(id => id > (after ?? ''))
          .slice(0, limit)
          .map(id => ({ id })),
      ),
    listIds: () => Promise.resolve(listIds()),
  })

  const read: string[] = []
  // `push` returns the new length, so the change comes once, after batches of 250 and 50, well
  // before id 699 is read.
  for await (const batch of batches) if (read.push(...batch.map(({ id }) => id)) === 300) change(ids)
  expect(read).toEqual(listIds())
})
