// @vitest-environment jsdom
import { openDB } from 'idb'
import { expect, test } from 'vitest'
import type { Vault } from '@/shared/records'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'
import { resetDatabases } from './resetDatabases'

const page = { id: 'page', filepath: '/Notes/Plan.md' }
const vaults: (Partial<Vault> & { id: string; owes?: boolean; keeps: string[] })[] = [
  { id: 'in a folder', type: 'local', filepath: '/Notes', keeps: ['_promisedIds', 'events'] },
  { id: 'behind', type: 'local', filepath: '/Notes', owes: true, keeps: ['_owedWrites', 'documents', 'events'] },
  { id: 'without folder', type: 'local', keeps: ['documents', 'events'] },
  { id: 'in the cloud', type: 'remote', keeps: [] },
]

test('a reset keeps what neither the folder nor the cloud brings back', async () => {
  const stored = new FakeDatabase()
  for (const { id, type, filepath, owes } of vaults) {
    stored.put('', 'vaults', { id, type, filepath })
    const database = await openDB(id, 1, {
      upgrade(opened) {
        opened.createObjectStore('documents', { keyPath: 'id' }).createIndex('filepath', 'filepath')
        for (const name of ['events', '_owedWrites', '_promisedIds']) opened.createObjectStore(name, { keyPath: 'id' })
      },
    })
    await database.put('documents', page)
    await database.put('events', { id: 'lunch' })
    if (owes) await database.put('_owedWrites', { id: 'documents/page' })
    database.close()
  }
  localStorage.setItem('theme', 'DARK')

  await resetDatabases(openTestWindow(stored).services)
  expect(localStorage.length).toBe(0)
  const left = (await indexedDB.databases()).map(({ name }) => name)
  for (const { id, keeps } of vaults) {
    if (!left.includes(id)) {
      expect(keeps).toEqual([])
      continue
    }
    const database = await openDB(id)
    const filled = []
    for (const name of database.objectStoreNames) if (await database.count(name)) filled.push(name)
    expect({ id, keeps: filled }).toEqual({ id, keeps })
    if (id === 'in a folder') {
      expect(await database.get('_promisedIds', 'pages')).toMatchObject({
        idsByPath: new Map([[page.filepath, page.id]]),
      })
    }
    database.close()
  }
})
