import { expect, test } from 'vitest'
import { isSameFolder } from './isSameFolder'

const time = '2026-03-01T09:00:00.123Z'

function make(minutes = 0, fields: object = {}) {
  const createdAt = new Date(Date.parse(time) + minutes * 60_000).toISOString()
  return { id: crypto.randomUUID(), name: 'Trip', createdAt, updatedAt: createdAt, ...fields }
}

test.each([
  { world: 'two devices make it before they hear of each other', minutes: 5000, isSame: true },
  {
    world: 'an older version makes a second one on purpose',
    minutes: 5000,
    circumstances: { isKnown: true },
    isSame: false,
  },
  { world: 'a new device hears of both at once', minutes: 5, circumstances: { isKnown: true }, isSame: true },
  { world: 'somebody makes a second one on purpose', minutes: 5, fields: { fileNumber: 1 }, isSame: false },
  {
    world: 'its directory is copied',
    minutes: 5000,
    fields: { name: 'Trip 1' },
    circumstances: { hasOneDirectory: true },
    isSame: true,
  },
  { world: 'one of both is published', minutes: 5, fields: { sharingUuid: 'garden' }, isSame: false },
])('$world: one folder is $isSame', ({ minutes, circumstances, fields, isSame }) => {
  expect(isSameFolder(make(), make(minutes, fields), circumstances)).toBe(isSame)
})
