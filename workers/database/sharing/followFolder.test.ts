import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Vault } from '@/shared/records'
import { receiveFromCloud } from '../testing/receiveFromCloud'
import { TestWindow } from '../testing/TestWindow'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
  for (const [id, sharingUuid] of Object.entries({ public: 'f', private: null }))
    await window.save(vault.id, 'projects', { id, name: id, type: 'folder', parentId: null, sharingUuid })
})
afterEach(() => window.kill())

const savePage = (page: { id: string; [field: string]: unknown }, options = {}) =>
  window.save(vault.id, 'documents', page, options)
const newPage = (id: string, fields: object) => savePage({ id, title: id, content: '<p></p>', ...fields })
const addresses = async () => {
  await window.quiet()
  return Object.fromEntries(
    (await window.list(vault.id, 'documents')).map(({ id, sharingUuid }) => [id, sharingUuid ?? null]),
  )
}
const anAddress = expect.any(String) as string

test('a page is public for as long as it is in a published folder, or was published by itself', async () => {
  await newPage('moved', { projectId: 'private' })
  await newPage('own', { projectId: 'private', sharingUuid: 'sent to people' })
  await newPage('earlier', { projectId: 'public', sharingUuid: 'of an earlier version' })
  await savePage({ id: 'read', title: 'read', content: '<p></p>', projectId: 'public' }, { writeToDevice: false })
  for (const id of ['moved', 'own']) await savePage({ id, projectId: 'public' })
  await vi.waitFor(async () =>
    expect(await addresses()).toEqual({
      ...{ moved: anAddress, read: anAddress },
      ...{ own: 'sent to people', earlier: 'of an earlier version' },
    }),
  )

  for (const id of ['moved', 'own', 'earlier']) await savePage({ id, projectId: 'private' })
  await vi.waitFor(async () =>
    expect(await addresses()).toEqual({ moved: null, own: 'sent to people', earlier: null, read: anAddress }),
  )
  await window.save(vault.id, 'projects', { id: 'public', sharingUuid: null })
  await vi.waitFor(async () => expect(await addresses()).toMatchObject({ read: null, own: 'sent to people' }))
})

test('a template is private, also the one that an earlier version has published', async () => {
  await newPage('new', { projectId: 'public', template: true })
  await newPage('old', { projectId: 'public', template: true, sharingUuid: 'unseen' })
  await vi.waitFor(async () => expect(await addresses()).toEqual({ new: null, old: null }))
})

test('what another device publishes takes along the pages of which it has not heard', async () => {
  await newPage('late', { projectId: 'private' })
  const [folder] = (await window.list(vault.id, 'projects')).filter(({ id }) => id === 'private')
  const row = { ...folder!, sharingUuid: 'p', updatedAt: new Date().toISOString() }
  await receiveFromCloud(window, vault.id, 'projects', { rows: [row] })
  await vi.waitFor(async () => expect(await addresses()).toEqual({ late: anAddress }))
})

test('what a person has withdrawn from a published folder is not published again by what the cloud brings', async () => {
  await newPage('withdrawn', { projectId: 'public' })
  await vi.waitFor(async () => expect(await addresses()).toEqual({ withdrawn: anAddress }))
  await savePage({ id: 'withdrawn', sharingUuid: null })
  const row = { id: 'old', title: 'old', content: '<p></p>', projectId: 'public', updatedAt: new Date().toISOString() }
  await receiveFromCloud(window, vault.id, 'documents', { rows: [row] })
  await savePage({ id: 'withdrawn', content: '<p>a</p>' })
  expect(await addresses()).toEqual({ withdrawn: null, old: null })
})

test('what a person has withdrawn stays so wherever it goes, until they publish it again', async () => {
  await newPage('diary', { projectId: 'public' })
  await vi.waitFor(async () => expect(await addresses()).toEqual({ diary: anAddress }))
  await savePage({ id: 'diary', sharingUuid: null })
  for (const projectId of ['private', 'public']) {
    await savePage({ id: 'diary', projectId })
    expect(await addresses()).toEqual({ diary: null })
  }
  for (const sharingUuid of [null, 'f2']) {
    await window.save(vault.id, 'projects', { id: 'public', sharingUuid })
    expect(await addresses()).toEqual({ diary: null })
  }
  await savePage({ id: 'diary', sharingUuid: 'by itself' })
  expect(await addresses()).toEqual({ diary: 'by itself' })
  await savePage({ id: 'diary', archived: true })
  await savePage({ id: 'diary', archived: false })
  expect(await addresses()).toEqual({ diary: null })
})

test('pages that an earlier version has archived together with their addresses lose these at the next start', async () => {
  await newPage('old', { sharingUuid: 'sent to people' })
  await window.controller.Documents.modify(vault.id, { archived: true }, { id: 'old' })
  await window.kill()
  window = await TestWindow.open(window.disk)
  await vi.waitFor(async () => expect(await addresses()).toEqual({ old: null }))
})
