// @vitest-environment jsdom
import { openDB } from 'idb'
import { expect, test } from 'vitest'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'
import { resetDatabases } from './resetDatabases'

test('a reset keeps the list of vaults, and a vault whose folder lacks something', async () => {
  const names = ['velnor-config-database', 'clean', 'behind', 'without folder']
  const stored = new FakeDatabase()
  for (const id of names.slice(1))
    stored.put('', 'vaults', { id, type: 'local', ...(id !== 'without folder' && { filepath: id }) })
  for (const name of names) {
    const database = await openDB(name, 1, { upgrade: opened => void opened.createObjectStore('_owedWrites') })
    if (name === 'behind') await database.put('_owedWrites', {}, 'documents/page')
    database.close()
  }
  localStorage.setItem('theme', 'DARK')

  await resetDatabases(openTestWindow(stored).services)
  const left = (await indexedDB.databases()).map(({ name }) => name)
  expect(names.filter(name => left.includes(name))).toEqual(names.filter(name => name !== 'clean'))
  expect(localStorage.length).toBe(0)
})
