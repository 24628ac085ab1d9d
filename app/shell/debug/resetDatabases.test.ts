// @vitest-environment jsdom
import { openDB } from 'idb'
import { expect, test } from 'vitest'
import type { Vault } from '@/shared/records'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'
import { resetDatabases } from './resetDatabases'

const tables = ['_folderState', '_owedWrites', 'documents', 'events']
const vaults: (Partial<Vault> & { id: string; owes?: boolean; keeps: string[] })[] = [
  { id: 'on this device', type: 'local', keeps: ['_folderState', 'documents', 'events'] },
  { id: 'in the cloud', type: 'remote', keeps: [] },
  { id: 'behind its folder', type: 'remote', owes: true, keeps: ['_owedWrites', 'documents', 'events'] },
]

test('a reset keeps what neither the folder nor the cloud brings back', async () => {
  const stored = new FakeDatabase()
  for (const { id, type, owes } of vaults) {
    stored.put('', 'vaults', { id, type })
    const database = await openDB(id, 1, {
      upgrade: opened => tables.forEach(name => opened.createObjectStore(name, { keyPath: 'id' })),
    })
    await database.put('documents', { id: 'page' })
    await database.put('events', { id: 'lunch' })
    if (owes) await database.put('_owedWrites', { id: 'documents/page' })
    database.close()
  }
  localStorage.setItem('theme', 'DARK')

  await resetDatabases(openTestWindow(stored).services)
  expect(localStorage.length).toBe(0)
  const left = (await indexedDB.databases()).map(({ name }) => name)
  for (const { id, keeps } of vaults) {
    const database = left.includes(id) ? await openDB(id) : null
    const filled = []
    for (const name of database?.objectStoreNames ?? []) if (await database?.count(name)) filled.push(name)
    expect({ id, keeps: filled }).toEqual({ id, keeps })
    database?.close()
  }
})
