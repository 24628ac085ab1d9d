// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { toDayKey } from '@/shared/dates'
import { useDocumentStore, useVaultStore } from '@/store'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'
import { appendToToday } from './quickCapture'

const today = toDayKey(new Date())

function databaseWith(...pages: { id: string; dailyDoc?: string; content: string }[]): FakeDatabase {
  const database = new FakeDatabase()
  // A vault of its own, or the next test would recover what this one has left unsaved.
  const vaultId = crypto.randomUUID()
  database.put('', 'vaults', { id: vaultId, name: 'home', type: 'local' })
  database.put(vaultId, 'documents', ...pages.map(page => ({ ...page, vaultId, title: page.id })))
  return database
}

test('captured lines follow each other on the page of today', async () => {
  openTestWindow(databaseWith())
  await useVaultStore().initialize()

  await Promise.all([appendToToday('<p>one</p>'), appendToToday('<p>two</p>')])
  expect(useDocumentStore().byDailyDoc(today)?.content).toBe('<p>one</p><p>two</p>')
})

test('today keeps its one page when a line comes while a large vault is still being read', async () => {
  const database = databaseWith({ id: 'a', content: '' }, { id: 'b', dailyDoc: today, content: '<p>mine</p>' })
  database.pageSize = 1
  let release = () => {}
  const late = new Promise<void>(resolve => (release = resolve))
  database.interfere = (_operation, { payload }) => (payload?.cursor ? late : undefined)

  openTestWindow(database)
  const captured = appendToToday('<p>captured</p>')
  await useVaultStore().initialize()
  expect(useDocumentStore().byDailyDoc(today)?.content).toBe('<p>mine</p>')

  release()
  await captured
  expect(useDocumentStore().byDailyDoc(today)?.content).toBe('<p>mine</p><p>captured</p>')
  expect(useDocumentStore().list).toHaveLength(2)
})
