import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Vault } from '@/shared/records'
import { TestWindow } from '../testing/TestWindow'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
  await saveFolder({ id: 'notes', name: 'Notes', parentId: null })
  await saveFolder({ id: 'deep', name: 'Deep', parentId: 'notes' })
  await savePage({ id: 'top', title: 'Top', projectId: 'notes' })
  await savePage({ id: 'low', title: 'Low', projectId: 'deep' })
  await savePage({ id: 'day', title: 'Day', projectId: 'notes', dailyDoc: '2026-03-04' })
  await vi.waitFor(() => expect(files()).toEqual(['My Day/2026-03-04.md', 'Notes/Deep/Low.md', 'Notes/Top.md']))
})
afterEach(() => window.kill())

const saveFolder = (folder: { id: string; [field: string]: unknown }) =>
  window.save(vault.id, 'projects', { type: 'folder', ...folder })
const savePage = (page: { id: string; [field: string]: unknown }) =>
  window.save(vault.id, 'documents', { content: `<p>${page.id}</p>`, ...page })
const inVault = (path: string) => path.slice(vault.filepath!.length + 1)
const files = () => [...window.disk.files.keys()].map(inVault).sort()
const paths = async (table: string) =>
  Object.fromEntries((await window.list(vault.id, table)).map(({ id, filepath }) => [id, inVault(filepath as string)]))
const request = (operation: string, id: string) =>
  window.ask(operation, { table: 'projects', payload: { vaultId: vault.id, entity: { id } } })

test('a renamed folder takes along what lies in it, at every depth, and no page is written for it', async () => {
  window.sent.length = 0
  await saveFolder({ id: 'notes', name: 'Journal' })

  expect(await paths('documents')).toEqual({
    top: 'Journal/Top.md',
    low: 'Journal/Deep/Low.md',
    day: 'My Day/2026-03-04.md',
  })
  expect(await paths('projects')).toEqual({ notes: 'Journal', deep: 'Journal/Deep' })
  await vi.waitFor(() => expect(files()).toContain('Journal/Deep/Low.md'))
  expect(window.sentTo('deviceService entity:update')).toEqual([])
})

test('an archived folder leaves its pages in the archive, and its directory goes only after them', async () => {
  window.disk.failure = { code: 'no-space', message: 'full' }
  await request('database archive', 'notes')
  expect(await window.list(vault.id, 'projects')).toHaveLength(2)

  window.disk.failure = undefined
  await request('database archive', 'notes')
  expect(await window.list(vault.id, 'projects')).toEqual([])
  await vi.waitFor(() => expect(files()).toEqual(['.trash/Low.md', '.trash/Top.md', 'My Day/2026-03-04.md']))
  expect(window.disk.trash).toEqual([])
})

test('a deleted folder goes with everything inside', async () => {
  await request('database delete', 'notes')
  expect(await window.list(vault.id, 'documents')).toEqual([])
  await vi.waitFor(() => expect(files()).toEqual([]))
})

test('two folders that lie in each other keep nothing busy', async () => {
  await saveFolder({ id: 'notes', parentId: 'deep' })
  await request('database delete', 'notes')
  expect(await window.list(vault.id, 'projects')).toEqual([])
})
