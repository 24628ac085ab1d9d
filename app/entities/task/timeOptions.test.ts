import { expect, test } from 'vitest'
import { endTimeOptions } from './timeOptions'

test('in the evening a task can end in what is left of its day', () => {
  const labels = endTimeOptions(new Date(2024, 0, 8, 23, 30), 'H:mm').map(({ label }) => label)
  expect(labels).toEqual(['23:45 — 15mins', 'End of Day — 29mins'])
})
