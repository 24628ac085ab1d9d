import { expect, test } from 'vitest'
import { indexMeantBy, searchItems } from './searchItems'

const labels = ['My-Label', 'my label two', 'Garden'].map(label => ({ id: label, label }))

test.each([
  {
    name: 'finds names that join words with "-" and those that do not',
    query: 'My Label',
    found: ['My-Label', 'my label two'],
  },
  {
    name: 'offers typed text whose id keeps the blanks',
    query: 'Old House',
    allowNew: true,
    found: ['old-house'],
    newId: 'old house',
  },
  {
    name: 'offers nothing new beside the one entry of that name',
    query: 'garden',
    allowNew: true,
    items: [{ id: 1, label: 'garden' }],
    found: ['garden'],
  },
  { name: 'offers nothing new for an id that is there', query: 'Garden', allowNew: true, found: ['Garden'] },
  {
    name: 'keeps the standing offer whatever is typed',
    query: 'xyz',
    allowNew: true,
    standing: true,
    found: ['Everyone', 'xyz'],
  },
  {
    name: 'finds an entry by more than its label',
    query: '4pm',
    items: [{ id: 16, label: '4:00pm' }],
    idMeantBy: (query: string) => (query === '4pm' ? 16 : undefined),
    found: ['4:00pm'],
  },
  { name: 'offers nothing new that means nothing', query: 'x', allowNew: true, idMeantBy: () => undefined, found: [] },
])('$name', ({ query, found, newId, allowNew = false, items = labels, standing, idMeantBy }) => {
  const result = searchItems(items, query, {
    search: true,
    allowNew,
    defaultNewOption: standing ? { id: 'all', label: 'Everyone' } : null,
    showNullValueOptions: true,
    idMeantBy,
  })
  expect(result.map(item => item.label)).toEqual(found)
  if (newId) expect(result.at(-1)).toMatchObject({ id: newId, new: true })
})

test.each([
  { query: 'done', labels: ['Not done', 'Done'], chosen: 'Done' },
  { query: 'c', labels: ['Basic', 'C', 'Cobol'], chosen: 'C' },
  { query: 'co', labels: ['Discord', 'Cobol'], chosen: 'Cobol' },
  { query: '1:00pm', labels: ['11:00pm'], idMeantBy: () => null, chosen: undefined },
])('"$query" means $chosen', ({ query, labels, idMeantBy, chosen }) => {
  const items = labels.map(label => ({ id: label, label }))
  expect(items[indexMeantBy(query, items, { idMeantBy })]?.label).toBe(chosen)
})
