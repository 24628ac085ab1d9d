import { expect, test } from 'vitest'
import { binarySearch, buildReversedIndex, comparePrefix, reverseText } from './sortedIndex'

test('records are found by how their path ends', () => {
  const records = ['a/Plan.md', 'b/Notes.md', 'b/Plan 🎉.md', ''].map((path, id) => ({ id: String(id), path }))
  const index = buildReversedIndex(records, 'path')
  const find = (ending: string) => binarySearch(index, reverseText(ending), comparePrefix)?.entity.path
  expect(find('/Plan.md')).toBe('a/Plan.md')
  expect(find('Plan 🎉.md')).toBe('b/Plan 🎉.md')
  expect(find('Diary.md')).toBeUndefined()
})
