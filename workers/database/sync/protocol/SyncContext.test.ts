import { expect, test } from 'vitest'
import { listSeenRevisions, noteSeen, noteWritten, type SyncContext } from './SyncContext'

test('what a pull has brought can still be missed after a device has written since the next starts of the backend', async () => {
  const context = { save: () => Promise.resolve() } as SyncContext
  await noteSeen(context, 12)
  for (const start of [20, 20, 30]) await noteWritten(context, start)
  expect(listSeenRevisions(context)).toEqual([12, 20, 30])
})
