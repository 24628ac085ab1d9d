import { rmSync } from 'node:fs'
import * as path from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { SyncStatusCode } from '@/shared/constants'
import { startBackend, type BackendProcess, type TestAccount } from '../harness/startBackend'
import { Device, hastenRetries, patiently, vaultId, type Row } from './Device'

const WORD = 'zanzibar'
const tables = ['documents', 'projects', 'views', 'versions', 'events', 'images', 'integrations']

let backend: BackendProcess
let account: TestAccount
const devices: Device[] = []

beforeAll(async () => {
  for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  backend = await startBackend()
  hastenRetries()
})
afterEach(() => Promise.all(devices.splice(0).map(device => device.remove())))
afterAll(() => backend.remove())

async function join(options?: { hasFolder: boolean }): Promise<Device> {
  if (devices.length === 0) account = await backend.register()
  devices.push(await Device.join(backend, account, options))
  return devices.at(-1)!
}

/** The word goes wherever a person can put one. */
async function plant(device: Device, name: string): Promise<void> {
  const id = (kind: string) => `${kind}-${name}`
  const task = `<ul data-type="taskList"><li><div data-type="taskItemContent" id="t">${WORD}</div></li></ul>`
  const content = `<p>${WORD}</p>${task}<image-component id="${id('image')}"></image-component>`
  await device.save('projects', { id: id('folder'), name: `${WORD} ${name}`, type: 'folder' })
  await device.save('documents', { id: id('page'), title: WORD, content, projectId: id('folder') })
  await device.save('views', {
    id: id('view'),
    type: 'custom',
    name: WORD,
    definition: [{ property: 'title', value: WORD }],
  })
  await device.save('versions', { id: id('version'), entityId: id('page'), content: { content, title: WORD } })
  await device.save('events', { id: crypto.randomUUID(), calendarId: 'velnor', summary: WORD, description: WORD })
  await device.save('images', { id: id('image'), entityId: id('page'), name: WORD, ext: 'png', data: btoa(WORD) })
  await device.save('integrations', { id: id('integration'), type: 'github', data: { accessToken: WORD } })
}

async function rowsOf(table: string): Promise<Row[]> {
  return (await account.http.request<Row[]>('GET', `/api/v1/${vaultId}/${table}`)).data ?? []
}

/** The ids of the backend's rows that show the word, in their fields or their bytes. */
async function listReadable(): Promise<string[]> {
  const readable: string[] = []
  for (const table of tables) {
    for (const row of await rowsOf(table)) {
      const path = `/api/v1/${vaultId}/images/${row.id}`
      const bytes = table === 'images' && (await account.http.request('GET', path, { read: 'text' })).data
      if ([WORD, btoa(WORD)].some(word => JSON.stringify([row, bytes]).includes(word))) readable.push(row.id)
    }
  }
  return readable
}

test('what was written before and after is readable nowhere but on the devices, and a page while it is published', async () => {
  const laptop = await join({ hasFolder: true })
  const phone = await join()
  await plant(laptop, 'before')
  await plant(phone, 'elsewhere')
  await expect.poll(async () => (await listReadable()).length, patiently).toBe(14)
  await expect.poll(async () => (await laptop.list('integrations')).length, patiently).toBe(2)

  expect(await laptop.enableEncryption()).toBe('stored')
  const moments = devices.map(({ line }) => line.requests.length)
  await laptop.kill()
  await laptop.start()
  await plant(laptop, 'after')
  await expect.poll(listReadable, patiently).toEqual([])

  // The other device is locked now: it cannot make keys of its own, and takes no word until it has the passphrase.
  await expect
    .poll(() => phone.window.sentTo('appEvents emit'), patiently)
    .toContainEqual({ event: 'encryption:passphrase' })
  expect(await phone.enableEncryption()).toBe('has keys')
  const saving = phone.save('documents', { id: 'locked', title: WORD, content: `<p>${WORD}</p>` })
  await phone.unlock()
  await saving
  await expect.poll(() => laptop.get('documents', 'locked'), patiently).toMatchObject({ title: WORD })
  await expect
    .poll(() => phone.get('integrations', 'integration-after'), patiently)
    .toMatchObject({ data: { accessToken: WORD } })
  const image = { vaultId, entity: { id: 'image-after' } }
  await expect.poll(() => phone.window.ask('database retrieve decrypted image', image), patiently).toBe(btoa(WORD))
  await Promise.all(devices.map(device => device.synced()))
  expect(await listReadable()).toEqual([])
  expect(JSON.stringify(devices.map(({ line }, index) => line.requests.slice(moments[index])))).not.toContain(WORD)

  await phone.save('documents', { id: 'page-after', sharingUuid: crypto.randomUUID() })
  await expect.poll(listReadable, patiently).toEqual(['page-after', 'image-after'])
  await expect.poll(async () => (await laptop.get('images', 'image-after'))?.['hasSealedBytes'], patiently).toBe(false)
  await expect.poll(async () => (await laptop.get('documents', 'page-after'))?.['sharingUuid'], patiently).toBeTruthy()
  await laptop.save('documents', { id: 'page-after', sharingUuid: null })
  await expect.poll(listReadable, patiently).toEqual([])
}, 60_000)

test('a page whose file goes and comes back has its title again, with signs that the name of a file cannot have', async () => {
  const laptop = await join({ hasFolder: true })
  await laptop.enableEncryption()
  await laptop.save('documents', { id: 'heaps', title: 'Week 3: heaps', content: '<p>A heap is a tree</p>' })
  const file = 'Week 3 heaps.md'
  await expect.poll(() => laptop.files(), patiently).toHaveProperty([file])
  await laptop.synced()
  const text = laptop.files()[file]!
  rmSync(path.join(laptop.folder, file))
  await laptop.writeFile('other.md', 'n')
  await expect.poll(() => laptop.get('documents', 'heaps'), patiently).toBeUndefined()
  await laptop.writeFile(file, text)
  await expect.poll(() => laptop.get('documents', 'heaps'), patiently).toMatchObject({ title: 'Week 3: heaps' })
}, 60_000)

test('a published page tells what the events in it are called, and only that', async () => {
  const laptop = await join()
  await laptop.enableEncryption()
  const id = crypto.randomUUID()
  await laptop.save('events', { id, calendarId: 'velnor', summary: 'Lunch', description: WORD })
  const content = `<p><inline-event id="${id}"></inline-event></p>`
  await laptop.save('documents', { id: 'menu', title: 'Menu', content, sharingUuid: 'menu' })
  const seen = async () => {
    const { data } = await account.http.request<{ events: Row[] }>('GET', '/api/sharing/documents/menu')
    return data?.events
  }
  await expect.poll(seen, patiently).toEqual([{ id, summary: 'Lunch' }])
  await laptop.save('events', { id, summary: 'Dinner' })
  await expect.poll(seen, patiently).toEqual([{ id, summary: 'Dinner' }])
  await laptop.save('documents', { id: 'menu', sharingUuid: null })
  await expect.poll(async () => JSON.stringify(await rowsOf('documents')), patiently).not.toContain('Dinner')
  expect(await listReadable()).toEqual([])
})

test('a row that the backend has changed is refused and reported', async () => {
  const laptop = await join()
  await laptop.enableEncryption()
  const ids = ['damaged', 'forged', 'other', 'published', 'swapped']
  for (const id of ids) await laptop.save('documents', { id, title: id, content: `<p>${id}</p>` })
  await laptop.synced()
  const pages = await laptop.list('documents')

  const rows = await rowsOf('documents')
  const { encryptionKey, encryptedData } = rows.find(({ id }) => id === 'other')!
  const changes = {
    damaged: { encryptedData: 'AAAA' },
    forged: { encryptedData: null, sealProof: null, title: 'forged', content: '<p>lies</p>' },
    published: { sharingUuid: crypto.randomUUID() },
    swapped: { encryptionKey, encryptedData },
  }
  for (const [id, change] of Object.entries(changes)) {
    const body = { ...rows.find(row => row.id === id), ...change }
    await account.http.request('PUT', `/api/v1/${vaultId}/documents/${id}`, { body })
  }
  const reports = () => laptop.window.sentTo('crashReport trackError').map(String).join()
  await expect.poll(reports, patiently).toContain('swapped')
  for (const id of Object.keys(changes)) expect(reports()).toContain(id)
  expect(await laptop.list('documents')).toEqual(pages)

  await laptop.save('documents', { id: 'damaged', content: '<p>mended</p>' })
  const phone = await join()
  await expect.poll(() => phone.get('documents', 'damaged'), patiently).toMatchObject({ content: '<p>mended</p>' })
  expect((await phone.list('documents')).map(({ id }) => id)).not.toContain('swapped')
})

test('a device that has not heard of the keys sends nothing, and the backend would not keep it', async () => {
  const [laptop, phone] = [await join(), await join()]
  await phone.synced()
  phone.line.fault = ({ path }) => (/^\/api\/v1\/user\/?\?/.test(path) ? { status: 500 } : undefined)
  await laptop.enableEncryption()
  await phone.save('documents', { id: 'early', title: WORD, content: `<p>${WORD}</p>` })
  await expect
    .poll(() => phone.window.controller.vaultDatabases.require(vaultId).sync.getSyncStatus(), patiently)
    .toBe(SyncStatusCode.ERROR_WILL_RETRY)
  phone.line.fault = () => undefined
  await vi.waitUntil(() => phone.window.controller.keys.isLocked, patiently)
  await phone.unlock()
  await expect.poll(() => laptop.get('documents', 'early'), patiently).toMatchObject({ title: WORD })
  expect(JSON.stringify(phone.line.requests)).not.toContain(WORD)

  const refused = await account.http.request('POST', `/api/v1/${vaultId}/documents`, { body: { id: 'clear' } })
  expect(refused.status).toBe(412)
})

test('an account gets its keys although something else of it changes at that moment', async () => {
  const laptop = await join()
  let conflicts = 0
  laptop.line.fault = ({ method, body }) =>
    method === 'PUT' && body.includes('privateKeys') && conflicts++ === 0 ? { status: 409 } : undefined
  expect([await laptop.enableEncryption(), conflicts]).toEqual(['stored', 2])
})

test('the backend cannot talk a device into sending clear text, and what its owner published stays so', async () => {
  const laptop = await join()
  await laptop.save('documents', { id: 'public', title: 'Public', content: '<p>hello</p>', sharingUuid: 'address' })
  await laptop.synced()
  await laptop.enableEncryption()
  await laptop.save('documents', { id: 'day', title: 'Day', dailyDoc: '2026-03-01', content: `<p>${WORD}</p>` })
  await laptop.synced()

  const bait = { dailyDoc: '2026-03-01', createdAt: '2001-01-01', sharingUuid: 'bait', content: '<p></p>' }
  const body = { id: 'bait', title: 'Day', sealProof: null, ...bait }
  await account.http.request('PUT', `/api/v1/vaults/${vaultId}`, { body: { type: 'other' } })
  await account.http.request('POST', `/api/v1/${vaultId}/documents`, { body })
  await expect.poll(() => laptop.get('documents', 'day'), patiently).toBeUndefined()
  await laptop.save('documents', { id: 'later', title: WORD, content: `<p>${WORD}</p>` })
  await laptop.synced()
  expect(JSON.stringify(laptop.line.requests)).not.toContain(WORD)
  const proved = { id: 'public', sharingUuid: 'address', sealProof: expect.any(String) as string }
  await expect.poll(() => rowsOf('documents'), patiently).toContainEqual(expect.objectContaining(proved))
})

test('a vault that leaves the cloud needs no keys any more', async () => {
  const laptop = await join()
  await laptop.enableEncryption()
  await plant(laptop, 'kept')
  await laptop.synced()
  await laptop.leaveCloud()
  await expect.poll(async () => (await account.http.request('GET', '/api/v1/vaults')).data, patiently).toEqual([])
  await laptop.window.ask('database logout')
  await laptop.kill()
  await laptop.start()

  for (const table of tables) expect(JSON.stringify(await laptop.list(table)), table).toContain(WORD)
  expect(await laptop.window.ask('database retrieve decrypted image', { vaultId, entity: { id: 'image-kept' } })).toBe(
    btoa(WORD),
  )
})

test('a page whose public address belongs to somebody else, such as a deleted account, is not published but sealed', async () => {
  const laptop = await join()
  await laptop.enableEncryption()
  const former = await backend.register()
  const request = (path: string, body: object) => former.http.request('POST', `/api/v1/${path}`, { body })
  await request('vaults', { id: vaultId })
  await request(`${vaultId}/documents`, { id: 'plan', sharingUuid: 'address' })
  await laptop.save('documents', { id: 'plan', title: 'Plan', content: `<p>${WORD}</p>`, sharingUuid: 'address' })
  await expect.poll(async () => (await laptop.get('documents', 'plan'))?.['sharingUuid'], patiently).toBeNull()
  await laptop.synced()
  expect(await listReadable()).toEqual([])
  expect(await laptop.get('documents', 'plan')).toMatchObject({ content: `<p>${WORD}</p>` })
})
