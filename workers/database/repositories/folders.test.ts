import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Vault } from '@/shared/records'
import { storeCloudStates } from '../sync/protocol/cloudStates'
import { receiveFromCloud } from '../testing/receiveFromCloud'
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

test('what is put elsewhere in its list keeps a name that not every system would take', async () => {
  const [folder, page] = [`${vault.filepath}/Why?`, `${vault.filepath}/Why?/What: a list.md`]
  window.disk.files.set(page, 'text')
  const fromDisk = { writeToDevice: false }
  await window.save(vault.id, 'projects', { id: 'why', name: 'Why?', filepath: folder }, fromDisk)
  await window.save(vault.id, 'documents', { id: 'what', title: 'What: a list', filepath: page }, fromDisk)
  await saveFolder({ id: 'why', order: 2, parentId: null })
  await window.save(vault.id, 'documents', { id: 'what', order: 2, projectId: 'why' })
  await window.quiet()
  expect(files()).toContain('Why?/What: a list.md')
})

describe('an archived folder', () => {
  const photo = { id: 'photo', entityId: 'top', name: 'photo.png', ext: 'png', data: 'bytes' }
  const inArchive = ['.trash/Low.md', '.trash/Top.md', '.trash/photo.png', 'My Day/2026-03-04.md']

  beforeEach(async () => {
    await window.save(vault.id, 'images', photo)
    await vi.waitFor(() => expect(files()).toContain('Notes/photo.png'))
  })

  test('leaves its pages in the archive, with their images', async () => {
    await request('database archive', 'notes')
    expect(await window.list(vault.id, 'projects')).toEqual([])
    await vi.waitFor(() => expect(files()).toEqual(inArchive))
    expect(await paths('images')).toEqual({ photo: '.trash/photo.png' })
    expect(window.disk.trash.size).toBe(0)

    await savePage({ id: 'top', archived: false })
    await vi.waitFor(() => expect(files()).toEqual(expect.arrayContaining(['Top.md', 'photo.png'])))
    expect(await paths('images')).toEqual({ photo: 'photo.png' })
  })

  test('leaves its templates in use', async () => {
    await savePage({ id: 'low', template: true })
    await savePage({ id: 'top', template: true, archived: true })
    await request('database archive', 'notes')
    expect(await paths('documents')).toMatchObject({ low: 'Low.md', top: '.trash/Top.md' })
  })

  test('leaves an image beside a page elsewhere that shows it', async () => {
    await savePage({ id: 'other', title: 'Other', content: '<image-component id="photo"></image-component>' })
    await request('database archive', 'notes')
    await vi.waitFor(() => expect(files()).toEqual(expect.arrayContaining(['.trash/Top.md', 'Other.md', 'photo.png'])))
  })

  test('takes along a folder that is put into it meanwhile', async () => {
    await saveFolder({ id: 'late', name: 'Late', parentId: null })
    await savePage({ id: 'last', title: 'Last', projectId: 'late' })
    window.answers['deviceService project:listStaying'] = async () => {
      window.answers = {}
      await saveFolder({ id: 'late', parentId: 'notes' })
      await vi.waitFor(() => expect(files()).toContain('Notes/Late/Last.md'))
      return []
    }
    await request('database archive', 'notes')

    expect(await window.list(vault.id, 'projects')).toEqual([])
    expect(await paths('documents')).toMatchObject({ last: '.trash/Last.md' })
    await vi.waitFor(() => expect(files()).toEqual(['.trash/Last.md', ...inArchive]))
  })

  test('goes with the next start if the application ends meanwhile', async () => {
    window.disk.pause = new Promise(() => {})
    void request('database archive', 'notes')
    await vi.waitFor(async () => expect(await paths('documents')).toMatchObject({ top: '.trash/Top.md' }))
    await window.kill()

    window.disk.pause = Promise.resolve()
    window = await TestWindow.open(window.disk)
    await window.ask('database set active vault', { payload: { id: vault.id } })
    await window.controller.folders.catchUp(vault)
    expect(await window.list(vault.id, 'projects')).toEqual([])
    await vi.waitFor(() => expect(files()).toEqual(inArchive))
  })

  test('stays, and says so, until its files can be moved', async () => {
    for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
    window.disk.failure = { code: 'no space', message: 'full' }
    void request('database archive', 'notes')
    const message = 'The folder stays: not all of its files could be moved.'
    await vi.waitFor(() => expect(window.sentTo('toast message')).toContainEqual({ message }))
    expect(await window.list(vault.id, 'projects')).toHaveLength(2)

    window.disk.failure = undefined
    await request('database archive', 'notes')
    await vi.waitFor(() => expect(files()).toEqual(inArchive))
  })
})

test('a folder stays with the files in it that velnor does not show', async () => {
  window.disk.files.set(`${vault.filepath}/Notes/letter.pdf`, 'of another program')
  expect(await request('database delete', 'notes')).toMatchObject({ stayingIds: ['notes'] })
  expect(await paths('projects')).toEqual({ notes: 'Notes' })
  await vi.waitFor(() => expect(files()).toEqual(['Notes/letter.pdf']))
  const message = 'The folder stays, because there are files in it that velnor does not show.'
  expect(window.sentTo('toast message')).toEqual([{ message }])
})

test('an image that a page elsewhere shows leaves a folder that is deleted, though its own page goes', async () => {
  await window.save(vault.id, 'images', { id: 'shot', entityId: 'low', name: 'shot.png', ext: 'png', data: 'a' })
  await savePage({ id: 'other', title: 'Other', content: '<image-component id="shot"></image-component>' })
  await vi.waitFor(() => expect(files()).toEqual(expect.arrayContaining(['Notes/Deep/shot.png', 'Other.md'])))
  await request('database delete', 'notes')
  await vi.waitFor(() => expect(files()).toEqual(['Other.md', 'shot.png']))
  expect(await window.list(vault.id, 'images')).toMatchObject([{ entityId: 'other' }])
})

test('a deleted folder leaves the images of pages that have moved out of it', async () => {
  await window.save(vault.id, 'images', { id: 'mine', entityId: 'top', name: 'mine.png', ext: 'png', data: 'a' })
  await window.save(vault.id, 'images', { id: 'gone', entityId: 'low', name: 'gone.png', ext: 'png', data: 'b' })
  await vi.waitFor(() => expect(files()).toContain('Notes/Deep/gone.png'))
  await savePage({ id: 'top', projectId: null })
  await request('database delete', 'notes')
  await vi.waitFor(() => expect(files()).toEqual(['Top.md', 'mine.png']))
  expect(await paths('images')).toEqual({ mine: 'mine.png' })
})

test('a folder that cannot be deleted keeps its pages', async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  await window.save(vault.id, 'images', { id: 'mine', entityId: 'top', name: 'mine.png', ext: 'png', data: 'a' })
  await savePage({ id: 'top', projectId: null })
  await vi.waitFor(() => expect(files()).toEqual(expect.arrayContaining(['Notes/mine.png', 'Top.md'])))
  window.disk.failure = { code: 'no space', message: 'full' }
  void request('database delete', 'notes')
  const message = 'The folder stays: not all of its files could be moved.'
  await vi.waitFor(() => expect(window.sentTo('toast message')).toContainEqual({ message }))
  expect(Object.keys(await paths('documents')).sort()).toEqual(['day', 'low', 'top'])

  window.disk.failure = undefined
  await request('database delete', 'notes')
  await vi.waitFor(() => expect(files()).toEqual(['Top.md', 'mine.png']))
})

test('a folder that is gone does not come back when it is renamed', async () => {
  await request('database delete', 'deep')
  await window.save(vault.id, 'projects', { id: 'deep', name: 'Deeper' })
  expect(await paths('projects')).toEqual({ notes: 'Notes' })
})

test('a deleted folder goes with everything inside', async () => {
  await request('database delete', 'notes')
  expect(await window.list(vault.id, 'documents')).toEqual([])
  await vi.waitFor(() => expect(files()).toEqual([]))
})

describe('while a folder is deleted', () => {
  const meanwhile = (work: () => Promise<unknown>) => {
    window.answers['deviceService project:listStaying'] = async () => {
      window.answers = {}
      await work()
      return []
    }
  }

  test('what another device puts into it goes too', async () => {
    meanwhile(() => savePage({ id: 'late', title: 'Late', projectId: 'deep' }))
    await request('database delete', 'notes')
    expect(await window.list(vault.id, 'documents')).toEqual([])
    await window.quiet()
    expect(files()).toEqual([])
  })

  test('a folder that another device takes out of it stays', async () => {
    meanwhile(() => saveFolder({ id: 'deep', parentId: null }))
    await request('database delete', 'notes')
    expect(await paths('projects')).toEqual({ deep: 'Deep' })
  })
})

test('a folder that another device deletes leaves the images of pages elsewhere, also when it moves meanwhile', async () => {
  await window.save(vault.id, 'images', { id: 'mine', entityId: 'low', name: 'mine.png', ext: 'png', data: 'a' })
  await savePage({ id: 'low', projectId: null })
  await vi.waitFor(() => expect(files()).toEqual(expect.arrayContaining(['Low.md', 'Notes/Deep/mine.png'])))
  // Prepared for the old path, the directory is not empty at the new one.
  vi.spyOn(window.controller.Projects, 'prepareRemoteDeletion').mockImplementationOnce(async () => {
    await saveFolder({ id: 'notes', name: 'Journal' })
  })
  await receiveFromCloud(window, vault.id, 'projects', { deletedIds: ['deep'] })
  await vi.waitFor(() => expect(window.sentTo('deviceService project:delete')).toHaveLength(1))
  expect(await paths('images')).toEqual({ mine: 'mine.png' })
  expect(files()).toContain('mine.png')
})

test.each(['file', 'picture, whose file is missing'])(
  'the directory of a deleted folder goes with the last %s that was still in it',
  async last => {
    await window.save(vault.id, 'images', { id: 'mine', entityId: 'low', name: 'mine.png', ext: 'png', data: 'a' })
    await savePage({ id: 'low', projectId: null })
    await vi.waitFor(() => expect(files()).toEqual(expect.arrayContaining(['Low.md', 'Notes/Deep/mine.png'])))
    const { Projects, Images } = window.controller
    const preparing = vi.spyOn(Projects, 'prepareRemoteDeletion').mockResolvedValue()
    await receiveFromCloud(window, vault.id, 'projects', { deletedIds: ['deep'] })
    preparing.mockRestore()
    expect(window.sentTo('deviceService project:delete')).toEqual([])

    const filepath = `${vault.filepath}/Notes/Deep`
    if (last !== 'file') {
      vi.spyOn(console, 'warn').mockReturnValue()
      window.disk.files.delete(`${filepath}/mine.png`)
      vi.spyOn(Images.bytes, 'readBytes').mockResolvedValue(null)
      await window.save(vault.id, 'images', { id: 'mine', remoteUri: '/mine' }, { writeToDevice: false })
    }
    await Images.moveBesidePages(vault.id, await Images.list(vault.id))
    expect(window.sentTo('deviceService project:delete')[0]).toMatchObject({ filepath, files: [] })
  },
)

test('the directory of a deleted folder goes also with the last folder that was still in it', async () => {
  await savePage({ id: 'top', projectId: null })
  const filepath = `${vault.filepath}/Notes`
  const isStillThere = { id: 'deep', parentId: null, filepath: `${filepath}/Deep` }
  await window.save(vault.id, 'projects', isStillThere, { writeToDevice: false })
  await receiveFromCloud(window, vault.id, 'projects', { deletedIds: ['notes'] })
  await window.quiet()
  expect(window.sentTo('deviceService project:delete')).toEqual([])

  await saveFolder({ id: 'deep', parentId: null })
  await window.quiet()
  expect(files()).toContain('Deep/Low.md')
  expect(window.sentTo('deviceService project:delete')).toMatchObject([{ filepath, files: [] }])
})

test('what lies in a folder that others have deleted since a backup was put back moves to the top', async () => {
  const lost = { revision: 5, start: 0 }
  const database = window.controller.vaultDatabases.require(vault.id)
  await storeCloudStates(database, [{ table: 'projects', key: 'notes', revision: null, lost, owed: [] }])
  await receiveFromCloud(window, vault.id, 'projects', { deletedIds: ['notes'] })
  await vi.waitFor(() => expect(files()).toEqual(['Deep/Low.md', 'My Day/2026-03-04.md', 'Top.md']))
  expect(await window.list(vault.id, 'projects')).toMatchObject([{ id: 'deep', parentId: null }])
})

test('the images of a page that comes back after its folder was deleted get their files again', async () => {
  const cloud = await window.createVault({ type: 'remote' })
  const file = () => [...window.disk.files.keys()].find(path => path.endsWith('photo.png'))
  await window.save(cloud.id, 'projects', { id: 'trips', name: 'Trips', type: 'folder' })
  const page = { id: 'tram', title: 'Tram', content: '<p>tram</p>', projectId: 'trips' }
  await window.save(cloud.id, 'documents', page)
  await window.save(cloud.id, 'images', { id: 'p', entityId: 'tram', name: 'photo.png', ext: 'png', data: 'bytes' })
  await vi.waitFor(() => expect(file()).toBe(`${cloud.filepath}/Trips/photo.png`))
  await window.ask('database delete', { table: 'projects', payload: { vaultId: cloud.id, entity: { id: 'trips' } } })
  await vi.waitFor(() => expect(file()).toBeUndefined())

  await receiveFromCloud(window, cloud.id, 'documents', { rows: [{ ...page, projectId: null }] })
  await vi.waitFor(() => expect(file()).toBe(`${cloud.filepath}/photo.png`))
})

test('a folder that another device deletes takes along nothing that is still there', async () => {
  const remove = (table: string, id: string) => receiveFromCloud(window, vault.id, table, { deletedIds: [id] })

  await remove('projects', 'notes')
  await vi.waitFor(() => expect(files()).toEqual(['Deep/Low.md', 'My Day/2026-03-04.md', 'Top.md']))
  await vi.waitFor(() => expect(window.sentTo('deviceService project:delete')).toHaveLength(1))
  expect(window.disk.trash.size).toBe(0)
})

test('two folders that lie in each other stay where they are, and keep nothing busy', async () => {
  await saveFolder({ id: 'notes', parentId: 'deep' })
  expect(await paths('projects')).toEqual({ notes: 'Notes', deep: 'Notes/Deep' })
  await request('database delete', 'notes')
  expect(await window.list(vault.id, 'projects')).toEqual([])
})

test('two folders to which a person once gave one name stay two, also where they come one after the other', async () => {
  for (const [id, createdAt] of [
    ['spring', '2026-03-01T12:00:00Z'],
    ['autumn', '2026-09-01T12:00:00Z'],
  ] as const) {
    const row = { id, name: 'Trips', type: 'folder', parentId: null, createdAt, updatedAt: createdAt }
    await receiveFromCloud(window, vault.id, 'projects', { rows: [row] })
  }
  expect(await paths('projects')).toMatchObject({ spring: 'Trips', autumn: 'Trips 1' })
})
