import { expect, test } from 'vitest'
import { folderResults } from './folderResults'

const place = (name: string) => ({ id: name, name })

test.each([
  { query: '', found: ['Atlas', 'All Pages', 'Reports', 'Old reports'] },
  { query: 'rep', found: ['Reports'] },
  { query: 'Taxes', found: ['Taxes (new)'] },
  { query: 'rep cl', found: ['Reports', 'rep cl (new)'] },
  { query: 'Client 20/Reports', found: ['Reports'] },
  { query: 'Client 2/Atlas', found: ['Client 2/Atlas (new)'] },
])('a page can be moved to the places that are found by "$query"', ({ query, found }) => {
  const parentsOf = (id: string) => (id === 'Reports' ? 'Clients/Client 20' : '')
  const results = folderResults([place('Atlas')], ['', 'Reports', 'Old reports'].map(place), query, parentsOf)
  expect(results.map(result => result.name + (result.new ? ' (new)' : ''))).toEqual(found)
})
