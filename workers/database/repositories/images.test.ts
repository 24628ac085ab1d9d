import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createSymmetricKey, createUserPrivateKeys, encryptUserPrivateKeys } from '@/shared/encryption'
import type { Vault } from '@/shared/records'
import { receiveFromCloud } from '../testing/receiveFromCloud'
import { TestWindow } from '../testing/TestWindow'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
  await window.save(vault.id, 'projects', { id: 'notes', name: 'Notes', type: 'folder' })
  await window.save(vault.id, 'documents', { id: 'trip', title: 'Trip', projectId: 'notes', content: '<p>1</p>' })
  await vi.waitFor(() => expect(files()).toHaveLength(1))
})
afterEach(() => window.kill())

const photo = { id: 'photo', entityId: 'trip', name: 'photo', ext: 'png' }
const save = (image: { id: string; [field: string]: unknown }, meta = {}) =>
  window.save(vault.id, 'images', image, meta)
const inVault = (path: string) => `${vault.filepath}/${path}`
const files = () => [...window.disk.files.keys()].map(path => path.slice(vault.filepath!.length + 1)).sort()
const images = () => window.list(vault.id, 'images')
const bytes = (id: string) => window.controller.ImageData.retrieve(vault.id, id)

test('the bytes of an image become a file beside its page, and are in no record', async () => {
  await save({ ...photo, data: 'one' })
  await save({ ...photo, id: 'second', name: 'photo.png', data: 'two' })
  await vi.waitFor(async () => expect((await images()).every(image => image.isOnDisk)).toBe(true))
  expect(await images()).toMatchObject([
    { filepath: inVault('Notes/photo.png') },
    { filepath: inVault('Notes/photo 1.png') },
  ])
  expect(window.disk.files.get(inVault('Notes/photo 1.png'))).toBe('two')
  expect(JSON.stringify(await images())).not.toContain('one')
  expect(await bytes('photo')).toBeNull()

  // The page's markdown names the file.
  await vi.waitFor(() => expect(window.sentTo('deviceService entity:update')).not.toEqual([]))
})

test.each([
  { place: 'a folder', fields: { type: 'local' }, kept: { isOnDisk: true } },
  { place: 'the cloud and a folder', fields: { type: 'remote' }, kept: { isOnDisk: true } },
  { place: 'the cloud', fields: { type: 'remote', filepath: null }, kept: { name: 'photo' } },
] as const)('a chosen photo in $place is read and sent like any other image', async ({ fields, kept }) => {
  vault = await window.createVault(fields)
  await window.save(vault.id, 'documents', { id: 'trip', title: 'Trip', projectId: null, content: '<p>1</p>' })
  await save({ ...photo, data: new Blob(['one']) })
  await vi.waitFor(async () => expect(await images()).toMatchObject([kept]))
  const { Images } = window.controller
  expect(await Images.bytes.read(vault.id, 'photo')).toBe(btoa('one'))
  const [image] = await images()
  expect(await Images.bytes.forCloud(vault.id, image!, false)).toEqual(new TextEncoder().encode('one'))
})

test('where the browser stores no files, a chosen photo is kept as text', async () => {
  vault = await window.createVault({ type: 'remote', filepath: null })
  const { ImageData } = window.controller
  vi.spyOn(ImageData.writes, 'saveMany').mockRejectedValueOnce(new DOMException('', 'AbortError'))
  await save({ ...photo, data: new Blob(['one']) })
  expect(await bytes('photo')).toMatchObject({ data: btoa('one') })
})

test('in an encrypted vault a chosen photo is sealed for this device, and for all once it is sent', async () => {
  const passphraseKey = createSymmetricKey()
  const privateKeys = encryptUserPrivateKeys(createUserPrivateKeys(), passphraseKey)
  vault = await window.createVault({ type: 'remote', filepath: null })
  await window.save('', 'users', { id: 'me', email: 'me@velnor', privateKeys })
  await window.ask('database unlock encrypted vaults', { payload: { data: passphraseKey } })

  await save({ ...photo, data: new Blob(['one']) })
  const { Images, ImageData } = window.controller
  const kept = await ImageData.retrieve(vault.id, 'photo', { decrypt: false })
  expect(kept).toMatchObject({ encryptedData: expect.stringMatching(/^device:/) as string })
  expect(kept).not.toHaveProperty('data')
  expect(await Images.bytes.read(vault.id, 'photo')).toBe(btoa('one'))

  const [image] = await images()
  const encryptedData = (await Images.bytes.forCloud(vault.id, image!, false)) as string
  expect(encryptedData).not.toMatch(/^device:/)
  expect(await ImageData.open(vault.id, [{ id: 'photo', encryptedData }])).toMatchObject([{ data: btoa('one') }])
})

test('an image whose file is gone when it follows its page is written again from the bytes that are kept', async () => {
  vault = await window.createVault({ type: 'remote' })
  await window.save(vault.id, 'projects', { id: 'old', name: 'Old', type: 'folder' })
  await window.save(vault.id, 'documents', { id: 'trip', title: 'Trip', projectId: 'old', content: '<p>1</p>' })
  await save({ ...photo, data: 'one' })
  await vi.waitFor(async () => expect(await images()).toMatchObject([{ isOnDisk: true }]))
  window.disk.files.delete(inVault('Old/photo.png'))

  await window.save(vault.id, 'documents', { id: 'trip', projectId: null })
  await window.controller.Images.moveBesidePages(vault.id, await window.controller.Images.list(vault.id))
  expect(window.disk.files.get(inVault('photo.png'))).toBe('one')
})

test('an image that is deleted while it follows its page stays deleted', async () => {
  const { Images } = window.controller
  await save({ ...photo, data: 'one' })
  const listed = await Images.list(vault.id)
  await Images.delete(vault.id, photo)
  await Images.moveBesidePages(vault.id, listed)
  await save({ id: photo.id, filepath: inVault('Elsewhere/photo.png') })
  expect(await images()).toEqual([])
})

test('two images that the window stores at once get two files', async () => {
  const payload = { filepathBase: inVault('Notes/image'), ext: '.png' }
  const findPath = () => window.ask('database get available filepath', { payload })
  expect(await Promise.all([findPath(), findPath()])).toEqual(['Notes/image.png', 'Notes/image 1.png'].map(inVault))
})

test("the page's file keeps the name that a person gave it", async () => {
  const filepath = inVault('Lisbon 2.md')
  window.disk.files.set(filepath, 'Lisbon')
  const page = { id: 'where', title: 'Lisbon', content: '<p>Lisbon</p>', projectId: null, filepath }
  await window.save(vault.id, 'documents', page, { writeToDevice: false })
  await save({ ...photo, entityId: 'where', data: 'one' })
  await vi.waitFor(() => expect(window.sentTo('deviceService entity:update')).not.toEqual([]))
  await window.quiet()
  expect(files()).toEqual(['Lisbon 2.md', 'Notes/Trip.md', 'photo.png'])
})

test('bytes that change while the file is written are written too', async () => {
  let goOn = () => {}
  window.disk.pause = new Promise(resolve => (goOn = resolve))
  await save({ ...photo, data: 'old' })
  await vi.waitFor(() => expect(window.sentTo('deviceService attachment:create')).toHaveLength(1))
  await save({ id: 'photo', data: 'new' })
  goOn()
  await vi.waitFor(() => expect(window.disk.files.get(inVault('Notes/photo.png'))).toBe('new'))
  await vi.waitFor(async () => expect(await bytes('photo')).toBeNull())
})

test('a renamed image is moved, a deleted one goes to the trash', async () => {
  await save({ ...photo, data: 'one' })
  await vi.waitFor(() => expect(files()).toContain('Notes/photo.png'))
  await save({ id: 'photo', name: 'Lisbon' })
  await vi.waitFor(() => expect(files()).toContain('Notes/Lisbon.png'))
  await window.ask('database delete', { table: 'images', payload: { vaultId: vault.id, entity: { id: 'photo' } } })
  await vi.waitFor(() => expect([...window.disk.trash.keys()]).toEqual([inVault('Notes/Lisbon.png')]))
  expect(files()).toEqual(['Notes/Trip.md'])
})

describe('an image of another device', () => {
  const arrive = (image: object) =>
    receiveFromCloud(window, vault.id, 'images', { rows: [{ ...photo, remoteUri: 'uri', ...image }] })

  test('is loaded into the vault, whatever path it had there', async () => {
    window.answers['cloudService cloud retrieve'] = () => new Uint8Array([1, 2])
    await arrive({ name: '../../photo', filepath: '/etc/photo.png', isOnDisk: true })
    await vi.waitFor(() => expect(files()).toHaveLength(2))
    expect(files()[0]).toBe('Notes/....photo.png')
  })

  test('is still to be loaded while the cloud cannot be reached', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    window.answers['cloudService cloud retrieve'] = () => null
    await arrive({})
    await vi.waitFor(() => expect(window.sentTo('cloudService cloud retrieve')).toHaveLength(1))
    window.answers['cloudService cloud retrieve'] = () => new Uint8Array([1])
    expect(await window.controller.Images.files.settleAll(vault.id)).toBe(0)
    expect(files()).toContain('Notes/photo.png')
  })
})

test.each([
  { name: 'is that one, also before their pages are one', row: { folderId: null }, count: 1 },
  { name: 'is another one in another folder', row: { folderId: 'notes' }, count: 2 },
])('an image of another device with the bytes of a file here $name', async ({ row, count }) => {
  vault = await window.createVault({ type: 'remote' })
  window.answers['cloudService cloud retrieve'] = () => new TextEncoder().encode('one')
  const time = '2026-03-02T10:00:00.123Z'
  const sun = { name: 'sun.png', ext: 'png', folderId: null, createdAt: time, updatedAt: time }
  await window.save(vault.id, 'documents', { id: 'trip', title: 'Trip', projectId: null, content: '<p>1</p>' })
  await save({ ...sun, id: '01a2bd9c-329b-7a40', entityId: 'trip', data: btoa('one') })
  const arriving = { ...sun, id: '01a2bd9c-329b-7a41', entityId: 'still to come', remoteUri: 'uri', ...row }
  await receiveFromCloud(window, vault.id, 'images', { rows: [arriving] })
  expect(await images()).toHaveLength(count)
  expect((await images()).at(-1)).toMatchObject({ id: '01a2bd9c-329b-7a41' })
})

test('new bytes stay although those of another device arrive before their record is saved', async () => {
  vault = await window.createVault({ type: 'remote', filepath: null })
  await save({ ...photo, data: 'one' })
  const { ImageData } = window.controller
  const store = ImageData.saveBulk.bind(ImageData)
  vi.spyOn(ImageData, 'saveBulk').mockImplementationOnce(async (...given) => {
    const stored = await store(...given)
    const row = { ...photo, remoteUri: 'uri', dataStamp: 'other' }
    await receiveFromCloud(window, vault.id, 'images', { rows: [row] })
    return stored
  })
  await save({ id: 'photo', data: 'two' })
  expect(await bytes('photo')).toMatchObject({ data: 'two' })
})

test('a vault that loses its folder keeps the images that are nowhere else', async () => {
  await save({ ...photo, data: 'one' })
  await save({ ...photo, id: 'away', name: 'away', data: 'two' })
  await vi.waitFor(async () => expect([await bytes('photo'), await bytes('away')]).toEqual([null, null]))
  window.disk.files.delete(inVault('Notes/away.png'))
  await window.ask('database remove filepath from entities', { payload: { vaultId: vault.id } })
  expect(await bytes('photo')).toMatchObject({ data: 'one' })
  expect(await images()).toMatchObject([
    { id: 'away', filepath: inVault('Notes/away.png'), isOnDisk: true },
    { id: 'photo', filepath: null, isOnDisk: false },
  ])
})

test('an image is open while its page is published, and sealed anew afterwards', async () => {
  const remote = await window.createVault({ type: 'remote', filepath: null })
  const { Images, ImageData } = window.controller
  /** Seals one field under a key that counts up. */
  let keys = 0
  const seal = (field: string) => ({
    ...Images.encryption,
    shouldEncrypt: () => true,
    createEncryptionKey: () => Promise.resolve(`key ${++keys}`),
    encryptContent: (_vaultId: string, { [field]: value, ...open }: Record<string, unknown>) =>
      Promise.resolve({ ...open, encryptedData: `sealed ${String(value)}` } as never),
    decryptData: (_vaultId: string, records: { encryptedData?: string | null }[]) =>
      Promise.resolve(
        records.map(record => {
          const { encryptedData } = record
          return encryptedData ? { ...record, encryptedData: null, [field]: encryptedData.slice(7) } : record
        }) as never,
      ),
    clearEncryptedProperties: (record: object) => ({ ...record, [field]: undefined }) as never,
  })
  Object.assign(Images, { encryption: seal('name') })
  Object.assign(ImageData, { encryption: seal('data') })
  const stored = async () => [
    await Images.retrieve(remote.id, 'photo', { decrypt: false }),
    await ImageData.retrieve(remote.id, 'photo', { decrypt: false }),
  ]

  await window.save(remote.id, 'images', { ...photo, data: 'bytes' })
  const sealed = [{ encryptedData: 'sealed photo' }, { encryptedData: 'sealed bytes' }]
  expect(await stored()).toMatchObject(sealed)
  await Images.sealing.decryptForSharing(remote.id, 'photo', 'trip')
  expect(await stored()).toMatchObject([{ name: 'photo', encryptionKey: null, encrypted: false }, { data: 'bytes' }])
  await Images.sealing.encryptOnDisableSharing(remote.id, 'photo')
  expect(await stored()).toMatchObject([{ ...sealed[0], encrypted: true, encryptionKey: `key ${keys}` }, sealed[1]!])
  expect(JSON.stringify(await stored())).not.toMatch(/"(name|data)"/)
})
