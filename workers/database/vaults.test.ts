import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createSymmetricKey, createUserPrivateKeys, encryptUserPrivateKeys } from '@/shared/encryption'
import { TestWindow } from './testing/TestWindow'

let window: TestWindow
beforeEach(async () => {
  window = await TestWindow.open()
})
afterEach(() => window.kill())

const activeVault = () => window.ask('database get active vault') as Promise<{ id?: string }>
const setActive = (id: string) => window.ask('database set active vault', { payload: { id } })
const databases = async () => (await indexedDB.databases()).map(({ name }) => name)

describe('the active vault', () => {
  test('is nothing without vaults, and the first one when the active one is gone', async () => {
    expect(await activeVault()).toEqual({})
    const [first, second] = [await window.createVault({ id: 'a' }), await window.createVault({ id: 'b' })]
    expect(await activeVault()).toMatchObject({ id: second.id })
    await window.ask('database delete', { table: 'vaults', payload: { vaultId: '', entity: { id: second.id } } })
    expect(await activeVault()).toMatchObject({ id: first.id })
  })

  test('is the one set last, though calls overlap, also after a restart', async () => {
    for (const id of ['a', 'b', 'c']) await window.createVault({ id })
    await Promise.all(['b', 'a', 'c', 'b'].map(setActive))
    expect(await window.controller.configDatabase.table('_activeVault').list()).toEqual([{ id: 'b' }])
    await window.kill()
    window = await TestWindow.open(window.disk)
    expect(await activeVault()).toMatchObject({ id: 'b' })
  })
})

test('a new vault can be filled at once, and its database goes with its record', async () => {
  const { id, filepath } = await window.createVault()
  await window.save(id, 'documents', { id: 'a', title: 'A', projectId: null, content: '<p>1</p>' })
  await vi.waitFor(() => expect(window.disk.files.size).toBe(1))
  expect(window.sentTo('deviceService vault:registerWatch')).toEqual([{ id, path: filepath }])

  await window.ask('database delete', { table: 'vaults', payload: { vaultId: '', entity: { id } } })
  await vi.waitFor(async () => expect(await databases()).not.toContain(id))
  expect(window.disk.files.size).toBe(1)
  expect(await window.list(id, 'documents')).toEqual([])

  // A change that somebody made before they heard of the deletion.
  await window.save('', 'vaults', { id, name: 'Renamed' })
  expect(await window.list('', 'vaults')).toEqual([])
})

test('in a browser a new vault answers at once, however long the account takes to be read', async () => {
  const browser = await TestWindow.open(undefined, { platform: 'web' })
  const { account } = browser.controller
  const getUser = vi.spyOn(account, 'getUser').mockReturnValue(new Promise(() => {}))
  const { id } = await browser.createVault({ type: 'remote', filepath: null })
  await vi.waitFor(() => expect(getUser).toHaveBeenCalled())
  expect(await browser.list(id, 'views')).toEqual([])
  await browser.kill()
})

test('in a browser an encrypted vault answers as soon as its keys are unlocked', async () => {
  const passphraseKey = createSymmetricKey()
  const privateKeys = encryptUserPrivateKeys(createUserPrivateKeys(), passphraseKey)
  const browser = await TestWindow.open(undefined, { platform: 'web' })
  const { id } = await browser.createVault({ type: 'remote', filepath: null })
  await browser.save('', 'users', { id: 'me', email: 'me@velnor', privateKeys })
  await browser.controller.keys.refresh()
  expect(browser.controller.keys.isLocked).toBe(true)

  vi.spyOn(browser.controller.account, 'getUser').mockReturnValue(new Promise(() => {}))
  expect(await browser.ask('database unlock encrypted vaults', { payload: { data: passphraseKey } })).toBe(true)
  expect(await browser.list(id, 'views')).toEqual([])
  await browser.kill()
})

test('in a browser a vault that another tab deletes is not made anew by who asks for it', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  const browser = await TestWindow.open(undefined, { platform: 'web' })
  const { id } = await browser.createVault({ type: 'remote', filepath: null })
  await browser.list(id, 'views')
  const deletion = indexedDB.deleteDatabase(id)
  await new Promise(resolve => (deletion.onsuccess = resolve))
  void browser.list(id, 'views')
  await new Promise(resolve => setTimeout(resolve, 100))
  expect(await databases()).not.toContain(id)
  await browser.kill()
})

test('a folder gets what it is still owed before its vault goes', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { id } = await window.createVault()
  window.disk.failure = { code: 'unavailable', message: 'away' }
  await window.save(id, 'documents', { id: 'a', title: 'A', projectId: null, content: '<p>1</p>' })
  await vi.waitFor(() => expect(window.sentTo('deviceService entity:create')).toHaveLength(1))
  window.disk.failure = undefined

  await window.ask('database delete', { table: 'vaults', payload: { vaultId: '', entity: { id } } })
  await vi.waitFor(async () => expect(await databases()).not.toContain(id))
  expect([...window.disk.files.values()]).toEqual(['1'])
})

describe('a vault that gives up its folder', () => {
  test('keeps the images that lie only there', async () => {
    const { disk, controller } = window
    const { id } = await window.createVault()
    await window.save(id, 'images', { id: 'photo', entityId: 'page', name: 'photo', ext: 'png', data: 'bytes' })
    const bytes = () => controller.ImageData.retrieve(id, 'photo')
    await vi.waitFor(async () => expect(await bytes()).toBeNull())

    const answer = disk.answer.bind(disk)
    const isLeft = () => window.sentTo('deviceService vault:removeWatch').length > 0
    disk.answer = (operation, payload) => (isLeft() ? null : answer(operation, payload))
    await window.save('', 'vaults', { id, filepath: null })
    await window.ask('database remove filepath from entities', { payload: { vaultId: id } })
    await vi.waitFor(() => expect(isLeft()).toBe(true))
    expect(await bytes()).toMatchObject({ data: 'bytes' })
  })

  test('owes it nothing when it gets another', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const { id } = await window.createVault()
    window.disk.failure = { code: 'unavailable', message: 'away' }
    await window.save(id, 'documents', { id: 'a', title: 'A', projectId: null, content: '<p>1</p>' })
    await vi.waitFor(() => expect(window.sentTo('deviceService entity:create')).toHaveLength(1))

    await window.save('', 'vaults', { id, filepath: null })
    await window.ask('database remove filepath from entities', { payload: { vaultId: id } })
    expect(await window.controller.Documents.files.listOwed(id)).toEqual(new Set())
  })

  test.each([
    {
      name: 'before its files are given up',
      holdUp: (id: string, end: Promise<void>) => void window.controller.vaults.inTurn(id, () => end),
    },
    {
      name: 'before anybody heard of the change',
      holdUp: (_id: string, end: Promise<void>) => {
        const { changeLog } = window.controller.configDatabase
        const read = changeLog.read.bind(changeLog)
        vi.spyOn(changeLog, 'read').mockImplementation(() => end.then(read))
      },
    },
  ])('goes on using it when it is back $name', async ({ holdUp }) => {
    const { id, filepath } = await window.createVault()
    await window.quiet()
    const aMoment = () => new Promise(resolve => setTimeout(resolve, 50))
    let goOn = () => {}
    holdUp(id, new Promise(resolve => (goOn = resolve)))
    await window.save('', 'vaults', { id, filepath: null })
    void window.ask('database remove filepath from entities', { payload: { vaultId: id } })
    await aMoment()
    const vault = await window.save('', 'vaults', { id, filepath })
    void window.ask('database sync content to device', { payload: { vault } })
    await aMoment()
    goOn()
    await window.quiet()
    expect(window.sentTo('deviceService vault:removeWatch')).toEqual([])
    await window.save(id, 'documents', { id: 'a', title: 'A', projectId: null, content: '<p>1</p>' })
    await vi.waitFor(() => expect(window.disk.files.size).toBe(1))
  })
})

test('a vault that is mirrored shares nothing with its copy', async () => {
  const vault = await window.createVault()
  const ids = Array.from({ length: 3 }, () => crypto.randomUUID())
  const [folder, page, image] = ids as [string, string, string]
  await window.save(vault.id, 'projects', { id: folder, name: 'Folder', type: 'folder' })
  const content = `<inline-document-link id="${page}"></inline-document-link><p>$&</p>`
  await window.save(vault.id, 'documents', { id: page, title: 'A', projectId: folder, content })
  await window.save(vault.id, 'images', { id: image, entityId: page, name: 'photo', ext: 'png', data: 'bytes' })
  await vi.waitFor(() => expect([...window.disk.files.values()]).toContain('bytes'))
  const event = { id: 'google_calendar/1', integrationType: 'google_calendar' }
  await window.save(vault.id, 'events', event)

  await window.ask('database mirror vault', { payload: { vault } })
  const copy = (await window.list('', 'vaults')).find(({ name }) => name === 'Notes copy')!
  const tables = ['projects', 'documents', 'images']
  const copied = await Promise.all(tables.map(async table => (await window.list(copy.id, table))[0]!))
  const [copiedFolder, copiedPage, copiedImage] = copied
  expect(copiedPage).toMatchObject({ projectId: copiedFolder!.id, content: content.replace(page, copiedPage!.id) })
  expect(copiedImage).toMatchObject({ entityId: copiedPage!.id, vaultId: copy.id })
  expect([copy.id, copiedFolder!.id, copiedPage!.id].some(id => [vault.id, ...ids].includes(id))).toBe(false)
  expect([copy.filepath, copiedPage!.filepath]).toEqual([undefined, undefined])
  expect(await window.controller.ImageData.retrieve(copy.id, copiedImage!.id)).toMatchObject({ data: 'bytes' })
  expect(await window.list(copy.id, 'events')).toMatchObject([event])
  const told = () => window.sentTo('store dispatch:vault/indexedDBUpdate')
  await vi.waitFor(() => expect(told()).toMatchObject([[{ id: copy.id }]]))
})

describe('requests', () => {
  test.each([
    { name: 'the short form', request: { table: 'vaults', entity: { id: 'a' } }, operation: 'database save' },
    {
      name: 'an id that is not stored',
      request: { table: 'vaults', payload: { id: 'b' } },
      operation: 'database retireve',
    },
    { name: 'a table that nobody may ask', request: { table: '_migrations' }, operation: 'database list' },
    { name: 'an event without listeners', request: { event: 'nothing' }, operation: 'database emit' },
    { name: 'an unknown operation', request: {}, operation: 'protocol-loaded' },
  ])('answers $name', async ({ operation, request }) => {
    vi.spyOn(console, 'warn').mockReturnValue()
    const answer = await window.ask(operation, request)
    if (operation === 'database save') expect(answer).toMatchObject({ id: 'a' })
    else expect(answer).toEqual({})
  })
})

test('a database that cannot be opened is told to the user and leaves the other vaults alone', async () => {
  const [broken, other] = [await window.createVault({ id: 'broken' }), await window.createVault({ id: 'other' })]
  await window.kill()
  const newer = indexedDB.open(broken.id, 1000)
  await new Promise(resolve => (newer.onsuccess = resolve))
  newer.result.close()

  vi.spyOn(console, 'error').mockReturnValue()
  window = await TestWindow.open(window.disk)
  expect(window.sentTo('toast message')).toEqual([{ message: 'The data of a vault could not be opened.' }])
  expect(window.sentTo('store dispatch:storage/setTrouble')).toEqual(['newer'])
  expect(await window.save(other.id, 'documents', { id: 'a', title: 'A' })).toMatchObject({ id: 'a' })
})

test('a window whose vaults cannot be opened, such as on a full disk, is not left waiting', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(window.controller.configDatabase, 'open').mockRejectedValue(new Error('The disk is full'))
  expect(await window.ask('database initialize config database')).toBe(false)
})
