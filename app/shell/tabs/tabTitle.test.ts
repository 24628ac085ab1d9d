// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { TabType } from '@/shared/constants'
import { useDocumentStore, useVaultStore } from '@/store'
import { FakeDatabase } from '@/store/testing/FakeDatabase'
import { openTestWindow } from '@/store/testing/openTestWindow'
import { tabTitle, windowTitle } from './tabTitle'

const day = { date: new Date(2023, 0, 2) }

test.each([
  { entityId: 'plan', type: TabType.DOCUMENT, header: 'Plan' },
  { entityId: 'untitled', type: TabType.DOCUMENT, header: 'Untitled' },
  { entityId: 'github_Issue/o/r/issues/1', type: TabType.DOCUMENT, header: 'Clipped' },
  { entityId: 'my_day', type: TabType.MY_DAY, data: day, header: 'My Day - Monday, Jan 2, 2023' },
  { entityId: 'github_app', type: TabType.GITHUB_APP, header: 'Github', window: 'GitHub' },
  { entityId: 'linear_app', type: TabType.LINEAR_APP, data: { activeTab: 'gone' }, header: 'Linear' },
  { entityId: 'gone', type: TabType.PROJECT, header: 'Untitled', window: 'New Tab' },
  { entityId: 'x', type: TabType.NEW, header: 'New Tab' },
])('a tab of $type for $entityId is called $header', async ({ entityId, type, data, header, window = header }) => {
  const database = new FakeDatabase()
  const vaultId = 'home'
  database.put('', 'vaults', { id: vaultId, name: vaultId, type: 'local' })
  const pages = [
    { id: 'plan', title: 'Plan' },
    { id: 'untitled', title: '' },
    { id: 'clip', title: 'Clipped', clip: 'github_Issue/o/r/issues/1' },
  ]
  database.put(vaultId, 'documents', ...pages.map(page => ({ ...page, vaultId, content: '' })))
  const { services } = openTestWindow(database)
  await useVaultStore().initialize()
  await useDocumentStore().whenLoaded()

  const tab = { ...services.tabs.createNewTabObject(entityId, type, data), order: 0 }
  expect([tabTitle(tab, services.entities), windowTitle(tab, services.entities)]).toEqual([
    header,
    `${window} | velnor`,
  ])
})
