// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { toDayKey } from '@/shared/dates'
import { useDocumentStore, useVaultStore } from '@/store'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'
import { appendToToday } from './quickCapture'

test('captured lines follow each other on the page of today', async () => {
  const database = new FakeDatabase()
  database.put('', 'vaults', { id: 'home', name: 'home', type: 'local' })
  openTestWindow(database)
  await useVaultStore().initialize()

  await Promise.all([appendToToday('<p>one</p>'), appendToToday('<p>two</p>')])
  expect(useDocumentStore().byDailyDoc(toDayKey(new Date()))?.content).toBe('<p>one</p><p>two</p>')
})
