import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Vault } from '@/shared/records'
import { receiveFromCloud } from './testing/receiveFromCloud'
import { TestWindow } from './testing/TestWindow'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => window.kill())

const page = (id: string, fields = {}) => ({ id, title: id, projectId: null, content: `<p>${id}</p>`, ...fields })
const save = (fields: { id: string }) => window.save(vault.id, 'documents', fields)
const remove = (id: string) =>
  window.ask('database delete', { table: 'documents', payload: { vaultId: vault.id, entity: { id } } })
const files = () => Object.fromEntries([...window.disk.files].map(([path, text]) => [path.split('/').at(-1)!, text]))
const owed = () => window.controller.Documents.files.listOwed(vault.id)

test('writes that fail are owed, survive a restart and are made up for before the folder is read', async () => {
  await save(page('A'))
  await vi.waitFor(() => expect(files()).toEqual({ 'A.md': 'A' }))

  window.disk.failure = { code: 'no space', message: 'full' }
  await save({ id: 'A', ...{ title: 'B', content: '<p>changed</p>' } })
  await save(page('C'))
  await vi.waitFor(() => expect(window.sentTo('toast message')).toHaveLength(1))
  expect(files()).toEqual({ 'A.md': 'A' })
  await window.kill()

  window.disk.failure = undefined
  const order: string[] = []
  const { disk } = window
  const answer = disk.answer.bind(disk)
  disk.answer = (operation, payload) => {
    order.push(operation)
    return answer(operation, payload)
  }
  window = await TestWindow.open(disk)
  await vi.waitFor(() => expect(order).toContain('project:listRecursive'))
  expect(files()).toEqual({ 'B.md': 'changed', 'C.md': 'C' })
  expect(order.indexOf('entity:update')).toBeLessThan(order.indexOf('project:listRecursive'))
  expect(await owed()).toEqual(new Set())
})

test('writes that have failed for long are made up for soon after another one succeeds, or the folder is back', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const failures = [
      { code: 'no space', message: 'full' },
      { code: 'unavailable', message: 'away' },
    ] as const
    for (const failure of failures) {
      window.disk.failure = failure
      await save(page(failure.message))
      await vi.waitFor(() => expect(vi.getTimerCount()).toBeGreaterThan(0))
      await vi.advanceTimersByTimeAsync(600_000)
      window.disk.failure = undefined
      if (failure.code === 'no space')
        await window.save(vault.id, 'projects', { id: 'f', name: 'Folder', type: 'folder' })
      await vi.advanceTimersByTimeAsync(6000)
      await vi.waitFor(() => expect(files()).toMatchObject({ [`${failure.message}.md`]: failure.message }))
    }
  } finally {
    vi.useRealTimers()
  }
})

test('a file that may not be changed is named when it fails again after a pause, until it is written or may be for a minute', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const statuses = () => window.sentTo('store dispatch:vault/setVaultStatus') as { refusedFile?: string | null }[]
    const named = () => statuses().findLast(({ refusedFile }) => refusedFile !== undefined)?.refusedFile
    const hold = async (fields: object) => {
      window.disk.failure = { code: 'no access', message: 'EBUSY' }
      await save({ id: 'A', ...fields })
      await vi.waitFor(() => expect(vi.getTimerCount()).toBeGreaterThan(0))
    }
    await save(page('A'))
    await vi.waitFor(() => expect(files()).toHaveProperty(['A.md']))
    await hold({ title: 'B' })
    await save({ id: 'A', ...{ content: '<p>more</p>' } })
    await window.controller.Documents.files.settled(vault.id, 'A')
    expect(named()).toBeUndefined()
    await vi.advanceTimersByTimeAsync(5000)
    await vi.waitFor(() => expect(named()).toBe('A.md'))
    window.disk.failure = undefined
    await save({ id: 'A', ...{ content: '<p>free</p>' } })
    await vi.waitFor(() => expect(named()).toBeNull())

    await hold({ content: '<p>held</p>' })
    await vi.advanceTimersByTimeAsync(600_000)
    await vi.waitFor(() => expect(named()).toBe('B.md'))
    window.disk.failure = undefined
    await vi.advanceTimersByTimeAsync(60_000)
    await vi.waitFor(() => expect(named()).toBeNull())
  } finally {
    vi.useRealTimers()
  }
})

describe('a folder that may not be renamed', () => {
  const failure = { code: 'no access', message: 'EBUSY' } as const
  const folder = (id: string, name: string, fields = {}) =>
    window.save(vault.id, 'projects', { id, name, type: 'folder', ...fields })
  const refuse = () =>
    vi.spyOn(window.controller.Projects.writer, 'update').mockResolvedValue({ filepath: '', failure })
  const places = () =>
    Object.fromEntries([...window.disk.files].map(([path, text]) => [path.slice(vault.filepath!.length + 1), text]))
  const settle = async () => {
    const { Projects, Documents } = window.controller
    await Projects.files.settleAll(vault.id)
    return Documents.files.settleAll(vault.id)
  }

  test('holds up what leads through it, and nothing else', async () => {
    await folder('f', 'Trip')
    await folder('h', 'Home')
    for (const id of ['Stays', 'Leaves']) await save(page(id, { projectId: 'f' }))
    for (const id of ['Arrives', 'Elsewhere']) await save(page(id))
    expect(await settle()).toBe(0)

    const refusal = refuse()
    await folder('f', 'Rome')
    await folder('g', 'Work')
    // Of this one only its settings cannot be written.
    await folder('h', 'Home', { properties: { icon: 'sun' } })
    await folder('i', 'Garden', { parentId: 'h' })
    for (const [id, projectId] of Object.entries({ Stays: 'f', Leaves: null, Arrives: 'f', Elsewhere: 'g' }))
      await save({ id, ...{ projectId, content: '<p>more</p>' } })
    for (const [id, projectId] of Object.entries({ New: 'f', Roof: 'h', Tree: 'i' }))
      await save(page(id, { projectId }))
    expect(await settle()).toBe(4)
    const others = { 'Work/Elsewhere.md': 'more', 'Home/Roof.md': 'Roof', 'Home/Garden/Tree.md': 'Tree' }
    const before = { 'Trip/Stays.md': 'Stays', 'Trip/Leaves.md': 'Leaves', 'Arrives.md': 'Arrives' }
    expect(places()).toEqual({ ...before, ...others })

    refusal.mockRestore()
    expect(await settle()).toBe(0)
    const after = { 'Rome/Stays.md': 'more', 'Leaves.md': 'more', 'Rome/Arrives.md': 'more', 'Rome/New.md': 'New' }
    expect(places()).toEqual({ ...after, ...others })
  })

  test('stays named while pages are written, and others wait for it', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    try {
      await folder('f', 'Trip')
      await save(page('In', { projectId: 'f' }))
      await vi.waitFor(() => expect(files()).toHaveProperty(['In.md']))
      refuse()
      await folder('f', 'Rome')
      await save({ id: 'In', ...{ content: '<p>more</p>' } })
      for (const id of ['A', 'B', 'C']) {
        await save(page(id))
        await vi.waitFor(() => expect(files()).toHaveProperty([`${id}.md`]))
        await vi.advanceTimersByTimeAsync(60_000)
      }
      const statuses = window.sentTo('store dispatch:vault/setVaultStatus') as { refusedFile?: string | null }[]
      const named = statuses.flatMap(({ refusedFile }) => (refusedFile === undefined ? [] : refusedFile))
      expect(new Set(named)).toEqual(new Set(['Trip']))
    } finally {
      vi.useRealTimers()
    }
  })

  test('goes to the trash under its old name, with its pages', async () => {
    await folder('f', 'Trip')
    await save(page('A', { projectId: 'f' }))
    expect(await settle()).toBe(0)
    refuse()
    await folder('f', 'Rome')
    await window.ask('database delete', { table: 'projects', payload: { vaultId: vault.id, entity: { id: 'f' } } })
    await vi.waitFor(() => expect([...window.disk.trash.keys()]).toEqual([`${vault.filepath}/Trip/A.md`]))
  })
})

test('changes during a write go together into the next one, and the last state wins', async () => {
  let goOn = () => {}
  window.disk.pause = new Promise(resolve => (goOn = resolve))
  await save(page('A'))
  for (const title of ['B', 'C', 'D']) await save({ id: 'A', ...{ title, content: `<p>${title}</p>` } })
  goOn()

  await vi.waitFor(async () => expect(await owed()).toEqual(new Set()))
  expect(files()).toEqual({ 'D.md': 'D' })
  expect(window.sentTo('deviceService entity:update')).toHaveLength(1)
})

test('a file that was written although the write broke off follows the next change of its page', async () => {
  const { writer } = window.controller.Documents
  const create = writer.create.bind(writer)
  vi.spyOn(writer, 'create').mockImplementationOnce(async record => {
    await create(record)
    throw new Error('The answer was lost')
  })
  window.answers['deviceService entity:read'] = ({ filepath }: { filepath: string }) => ({
    content: window.disk.files.get(filepath),
  })
  await save(page('A'))
  await vi.waitFor(() => expect(window.sentTo('toast message')).toHaveLength(1))
  await save({ id: 'A', ...{ title: 'B' } })
  await vi.waitFor(() => expect(files()).toEqual({ 'B.md': 'A' }))
})

test('a file that was moved although the write broke off leaves alone what others put in its place', async () => {
  window.answers['deviceService entity:read'] = ({ filepath }: { filepath: string }) => ({
    content: window.disk.files.get(filepath),
  })
  await save(page('A'))
  await vi.waitFor(() => expect(files()).toEqual({ 'A.md': 'A' }))
  const { writer, files: writes } = window.controller.Documents
  const update = writer.update.bind(writer)
  vi.spyOn(writer, 'update').mockImplementationOnce(async (...given) => {
    await update(...given)
    throw new Error('The answer was lost')
  })
  await save({ id: 'A', ...{ title: 'B' } })
  await vi.waitFor(() => expect(window.sentTo('toast message')).toHaveLength(1))
  window.disk.files.set(`${vault.filepath}/A.md`, 'by others')
  expect(await writes.settleAll(vault.id)).toBe(0)
  expect(files()).toEqual({ 'A.md': 'by others', 'B.md': 'A' })
})

test('a folder whose renaming broke off is not looked for in a directory that lay at its new name', async () => {
  const { files: onDisk } = window.disk
  window.answers['deviceService entity:exists'] = ({ filepath }: { filepath: string }) =>
    [...onDisk.keys()].some(path => path.startsWith(`${filepath}/`))
  onDisk.set(`${vault.filepath}/Plan/left.md`, 'left')
  const saveFolder = (name: string) =>
    window.save(vault.id, 'projects', { id: 'f', ...{ name, type: 'folder', filepath: `${vault.filepath}/${name}` } })
  await saveFolder('Trip')
  await save(page('A', { projectId: 'f' }))
  await vi.waitFor(() => expect(files()).toMatchObject({ 'A.md': 'A' }))
  vi.spyOn(window.controller.Projects.writer, 'update').mockRejectedValueOnce(new Error('The answer was lost'))
  await saveFolder('Plan')
  await vi.waitFor(() => expect(window.sentTo('toast message')).toHaveLength(1))
  await saveFolder('Rome')
  const places = () => [...onDisk.keys()].map(path => path.slice(vault.filepath!.length + 1)).sort()
  await vi.waitFor(() => expect(places()).toEqual(['Plan/left.md', 'Rome/A.md']))
})

test('a page deleted while its file is written leaves no file behind, and goes to the trash with its last words', async () => {
  let goOn = () => {}
  window.disk.pause = new Promise(resolve => (goOn = resolve))
  await save(page('A'))
  await vi.waitFor(() => expect(window.sentTo('deviceService entity:create')).toHaveLength(1))
  await save({ id: 'A', ...{ content: '<p>A and more</p>' } })
  await remove('A')
  goOn()
  await vi.waitFor(() => expect([...window.disk.trash.values()]).toEqual(['A and more']))
  expect(files()).toEqual({})
})

test('a change from the cloud reaches the file of the page, under a path of this device', async () => {
  await save(page('A'))
  await vi.waitFor(() => expect(files()).toEqual({ 'A.md': 'A' }))
  const path = '../../etc/passwd'
  const renamed = page('A', { title: 'Renamed', content: '<p>theirs</p>', filepath: path })
  await receiveFromCloud(window, vault.id, 'documents', {
    rows: [renamed, page('New', { filepath: path.toUpperCase() })],
  })

  await vi.waitFor(() => expect(files()).toEqual({ 'Renamed.md': 'theirs', 'New.md': 'New' }))
  const paths = (await window.list(vault.id, 'documents')).map(({ filepath }) => filepath)
  expect(paths).toEqual([`${vault.filepath}/Renamed.md`, `${vault.filepath}/New.md`])
})

test('a file gets the number that it has on other devices', async () => {
  await save(page('A'))
  for (const [fileNumber, name] of [
    [1, 'A 1.md'],
    [null, 'A.md'],
  ] as const) {
    await receiveFromCloud(window, vault.id, 'documents', { rows: [page('A', { fileNumber })] })
    await vi.waitFor(() => expect(files()).toEqual({ [name]: 'A' }))
  }
})

test('a vault without its disk is kept, and its files are written when the disk is back', async () => {
  window.disk.failure = { code: 'unavailable', message: 'away' }
  await save(page('A'))
  await window.kill()
  window = await TestWindow.open(window.disk)
  await vi.waitFor(() =>
    expect(window.sentTo('store dispatch:vault/setVaultStatus')).toContainEqual({
      vaultId: vault.id,
      isFolderAway: true,
    }),
  )
  expect(await window.list(vault.id, 'documents')).toHaveLength(1)

  window.disk.failure = undefined
  await window.ask('database load vault changes', { payload: vault })
  expect(files()).toEqual({ 'A.md': 'A' })
})

test('a new page is stored while its disk does not say which names are free', async () => {
  const { disk } = window
  const answer = disk.answer.bind(disk)
  const silence = new Promise(() => {})
  disk.answer = (operation, payload) => (operation === 'entity:exists' ? silence : answer(operation, payload))
  await save(page('A'))
  await vi.waitFor(() => expect(files()).toEqual({ 'A.md': 'A' }))
})

test('the whole vault is written into a folder that it gets later, and what fails is not counted', async () => {
  const plain = await window.createVault({ filepath: null })
  await window.save(plain.id, 'projects', { id: 'notes', name: 'Notes', type: 'folder' })
  await window.save(plain.id, 'documents', page('A'))
  await window.save(plain.id, 'documents', page('B', { projectId: 'notes' }))
  await window.save(plain.id, 'images', { id: 'photo', entityId: 'B', name: 'photo', ext: 'png', data: 'bytes' })
  expect(files()).toEqual({})

  const withFolder = { ...plain, filepath: '/vaults/later' }
  await window.save('', 'vaults', withFolder)
  await vi.waitFor(() =>
    expect(window.sentTo('deviceService vault:registerWatch')).toContainEqual({ id: plain.id, path: '/vaults/later' }),
  )
  // Not even what is saved before its folder has a place comes to lie outside.
  await window.save(plain.id, 'documents', page('B', { projectId: 'notes' }))
  await window.ask('database sync content to device', { payload: { vault: withFolder } })
  expect(Object.fromEntries(window.disk.files)).toEqual({
    '/vaults/later/A.md': 'A',
    '/vaults/later/Notes/B.md': 'B',
    '/vaults/later/Notes/photo.png': 'bytes',
  })
  expect(window.sentTo('toast message')).toEqual([{ message: 'Synced 4 items to device' }])
})

test('a page whose text is still to be read from its file does not empty it', async () => {
  const filepath = `${vault.filepath}/A.md`
  window.disk.files.set(filepath, 'Theirs')
  const listed = page('A', { content: '', filepath })
  const payload = { vaultId: vault.id, entity: [listed], meta: { writeToDevice: false } }
  await window.ask('database create bulk', { table: 'documents', payload })
  await save({ id: 'A', ...{ pinned: true } })
  await vi.waitFor(async () => expect(await owed()).toEqual(new Set()))
  expect(files()).toEqual({ 'A.md': 'Theirs' })
})
