import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Vault } from '@/shared/records'
import { TestWindow } from './testing/TestWindow'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
})
afterEach(() => window.kill())

test('saves of different fields that overlap all survive', async () => {
  const { id } = await window.save(vault.id, 'documents', {
    id: 'a',
    title: 'Plan',
    content: '<p>1</p>',
    projectId: null,
  })
  await Promise.all([
    window.save(vault.id, 'documents', { id, content: '<p>2</p>' }),
    window.save(vault.id, 'documents', { id, title: 'Better plan' }),
    window.ask('database create bulk', {
      table: 'documents',
      payload: {
        vaultId: vault.id,
        entity: [
          { id, pinned: true },
          { id: 'b', title: 'Other' },
        ],
      },
    }),
    window.save(vault.id, 'documents', { id, icon: 'star' }),
  ])
  const [page] = await window.list(vault.id, 'documents')
  expect(page).toMatchObject({
    title: 'Better plan',
    content: '<p>2</p>',
    mdContent: '2',
    pinned: true,
    icon: 'star',
    filepath: `${vault.filepath}/Better plan.md`,
  })
})
