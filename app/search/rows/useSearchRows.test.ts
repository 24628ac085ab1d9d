import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { SearchRow } from './SearchRow'
import { useSearchRows, type FoundRows } from './useSearchRows'

const row = (id: string): SearchRow => ({
  id,
  title: id,
  vaultId: '',
  searchIndexType: 'document',
  isActiveVault: true,
})
const listOf = (find: () => Promise<FoundRows>) => effectScope().run(() => useSearchRows(find))!
afterEach(() => void vi.useRealTimers())

test('Enter means the newest text, and what was typed in between is not asked for', async () => {
  let text = ''
  const asked: string[] = []
  const list = listOf(() => {
    asked.push(text)
    return Promise.resolve({ rows: [row(text)] })
  })
  for (text of ['p', 'pl', 'pla']) list.refresh()

  expect(await list.selectedRow()).toMatchObject({ id: 'pla' })
  expect(asked).toEqual(['p', 'pla'])
})

test('the list follows the index while that fills, and keeps the selected row', async () => {
  vi.useFakeTimers()
  const answers = [{ rows: ['a', 'b'].map(row), isIndexing: true }, { rows: ['new', 'a', 'b'].map(row) }]
  const list = listOf(() => Promise.resolve(answers.shift()!))
  list.refresh()
  await list.selectedRow()
  list.selectedIndex.value = 1
  await vi.runAllTimersAsync()

  expect(list.results.value).toHaveLength(3)
  expect(await list.selectedRow()).toMatchObject({ id: 'b' })
})

test('once all titles are known, Enter makes a page without waiting for the texts', async () => {
  const offer: SearchRow = { ...row('Trip'), searchIndexType: 'new-document' }
  const list = listOf(() => Promise.resolve({ rows: [offer], isIndexing: true, areTitlesKnown: true }))
  list.refresh()
  expect(await list.selectedRow()).toMatchObject({ id: 'Trip' })
})

test.each([
  { when: 'before the list is there', isOffered: false, titles: ['Weekly planning'], opened: 'Weekly planning' },
  { when: 'on the offer of a new page', isOffered: true, titles: ['Weekly planning'], opened: 'weekly' },
  { when: 'on that of one that is there', isOffered: true, titles: ['Weekly planning', 'Weekly'], opened: 'Weekly' },
])('while titles are still read, Enter $when opens "$opened"', async ({ isOffered, titles, opened }) => {
  vi.useFakeTimers()
  const offer: SearchRow = { ...row('weekly'), searchIndexType: 'new-document' }
  const unknown = { rows: [offer], isIndexing: true }
  const answers = [unknown, unknown, { rows: [...titles.map(row), offer] }]
  const list = listOf(() => Promise.resolve(answers.shift()!))
  list.refresh()
  if (isOffered) await vi.advanceTimersByTimeAsync(100)
  const chosen = list.selectedRow()
  await vi.runAllTimersAsync()
  expect(await chosen).toMatchObject({ id: opened })
})
