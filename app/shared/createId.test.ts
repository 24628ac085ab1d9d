import { expect, test } from 'vitest'
import { createId } from './createId'

test('thousands of ids are random UUIDs, and no two alike', () => {
  const ids = Array.from({ length: 3000 }, createId)
  const uuid = /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/
  expect(ids.filter(id => !uuid.test(id))).toEqual([])
  expect(new Set(ids).size).toBe(ids.length)
})
