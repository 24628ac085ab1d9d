import { expect, test } from 'vitest'
import { folderResults } from './folderResults'

const place = (name: string) => ({ id: name, name })

test.each([
  { query: '', found: ['Atlas', 'All Pages', 'Reports', 'Old reports'] },
  { query: 'rep', found: ['Reports'] },
  { query: 'Taxes', found: ['Taxes (new)'] },
])('a page can be moved to the places that begin with "$query"', ({ query, found }) => {
  const results = folderResults([place('Atlas')], ['', 'Reports', 'Old reports'].map(place), query)
  expect(results.map(result => result.name + (result.new ? ' (new)' : ''))).toEqual(found)
})
