import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createSymmetricKey } from '@/shared/encryption'
import type { UserKeySet } from '@/shared/encryption/UserKeySet'
import { startBackend, type BackendProcess, type TestAccount } from '../harness/startBackend'
import { Device, hastenRetries, patiently, vaultId, type Row } from './Device'

let backend: BackendProcess
let account: TestAccount
const devices: Device[] = []
/** In place of passphrases. */
const [former, present] = [createSymmetricKey(), createSymmetricKey()]

beforeAll(async () => {
  for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  backend = await startBackend()
  hastenRetries()
})
beforeEach(async () => {
  account = await backend.register()
})
afterEach(() => Promise.all(devices.splice(0).map(device => device.remove())))
afterAll(() => backend.remove())

async function join(options?: { hasFolder: boolean }): Promise<Device> {
  devices.push(await Device.join(backend, account, options))
  return devices.at(-1)!
}

const page = (id: string, content = `<p>${id}</p>`): Row => ({ id, title: id, content, projectId: null })
const lines = (...texts: string[]) => texts.map(text => `<p>${text}</p>`).join('')
const agreeOn = (table: string, rows: object[]) =>
  Promise.all(devices.map(device => expect.poll(() => device.list(table), patiently).toMatchObject(rows)))
const allSynced = () => Promise.all(devices.map(device => device.synced()))
const isLocked = ({ window }: Device) => window.controller.keys.isLocked
const readImage = ({ window }: Device, id: string) =>
  window.ask('database retrieve decrypted image', { vaultId, entity: { id } })

async function restart(device: Device): Promise<void> {
  await device.kill()
  await device.start()
}

async function unlock(device: Device, ...passphraseKeys: string[]): Promise<void> {
  await vi.waitUntil(() => isLocked(device), patiently)
  for (const key of passphraseKeys) {
    expect(isLocked(device)).toBe(true)
    await device.unlock(key)
  }
  expect(isLocked(device)).toBe(false)
}

/** With the first one. */
let recovered: UserKeySet

/** What else happens on each device that had the first keys, before it has the others. */
const courses: Record<string, (device: Device) => Promise<void>> = {
  'go on': device => unlock(device, present),
  'are restarted in between': async device => {
    await vi.waitUntil(() => isLocked(device), patiently)
    await restart(device)
    await unlock(device, present)
    await restart(device)
    expect(isLocked(device)).toBe(false)
  },
  'had theirs from an earlier version': async device => {
    const earlier = { keySetId: null, heldKeys: null }
    await device.window.save('', 'users', { id: account.id, ...earlier })
    await vi.waitUntil(() => isLocked(device), patiently)
    await restart(device)
    await unlock(device, present)
  },
  'had theirs from an earlier version, and have no key ring': async device => {
    const earlier = { keySetId: null, heldKeys: null }
    await device.window.save('', 'users', { id: account.id, ...earlier })
    await vi.waitUntil(() => isLocked(device), patiently)
    device.passphraseKey = ''
    await restart(device)
    await unlock(device, present, former)
  },
  'are restarted and have no key ring': async device => {
    await vi.waitUntil(() => isLocked(device), patiently)
    device.passphraseKey = ''
    await restart(device)
    const needsFormer = () => device.window.ask('database needs former keys', {})
    expect(await needsFormer()).toBe(false)
    await device.unlock(present)
    expect(await needsFormer()).toBe(true)
    await unlock(device, former)
    device.passphraseKey = present
    await restart(device)
    expect(isLocked(device)).toBe(false)
  },
  'are restarted and need the recovery file of the first keys': async device => {
    await vi.waitUntil(() => isLocked(device), patiently)
    device.passphraseKey = createSymmetricKey()
    await restart(device)
    expect(await device.storeKeys(recovered, true)).toBe('has keys')
    await unlock(device, present)
  },
}

const others: Record<string, Row> = {
  projects: { id: 'folder', name: 'Trips', type: 'folder' },
  versions: { id: 'draft', entityId: 'plan', content: { content: lines('zero'), title: 'plan' } },
  events: { id: crypto.randomUUID(), calendarId: 'velnor', summary: 'Lunch', description: 'Bring bread' },
  views: { id: 'view', type: 'custom', name: 'Mine', definition: [{ property: 'title', value: 'plan' }] },
  integrations: { id: 'issues', type: 'github', data: { accessToken: 'token' } },
}

test.each(Object.keys(courses))(
  'a backup from before the encryption is put back, a new device turns it on anew, the others %s, and all read what any of them has',
  async course => {
    const laptop = await join({ hasFolder: true })
    await laptop.save('documents', page('plan', lines('one', 'two', 'three')))
    await laptop.synced()
    const phone = await join()
    await agreeOn('documents', [{ id: 'plan' }])
    const putBack = await backend.backUp()

    expect(await laptop.enableEncryption(former)).toBe('stored')
    await unlock(phone, former)
    await laptop.save('documents', page('new'))
    await laptop.save('documents', { id: 'plan', content: lines('one', 'two', 'half', 'three') })
    await laptop.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'plan', data: btoa('bytes') })
    for (const [table, record] of Object.entries(others)) await laptop.save(table, record)
    recovered = laptop.window.controller.keys.unlocked!.keySet
    await agreeOn('images', [{ id: 'photo' }])
    await agreeOn('documents', [{ id: 'new' }, { content: lines('one', 'two', 'half', 'three') }])
    await allSynced()
    for (const { line } of devices) line.cut()
    await phone.save('documents', page('unsent'))

    await putBack()
    const tablet = await join()
    expect(await tablet.enableEncryption(present)).toBe('stored')
    await expect.poll(() => tablet.list('documents'), patiently).toHaveLength(1)
    await tablet.save('documents', { id: 'plan', content: lines('one', 'two', 'three', 'four') })
    await tablet.save('documents', page('since'))
    await tablet.synced()

    for (const device of [laptop, phone]) {
      device.line.mend()
      await courses[course]!(device)
    }
    await unlock(await join(), present)
    const all = [{ id: 'new' }, { content: lines('one', 'two', 'half', 'three', 'four') }, { id: 'since' }]
    await agreeOn('documents', [...all, page('unsent')])
    await agreeOn('images', [{ name: 'tram' }])
    for (const device of devices) {
      for (const [table, record] of Object.entries(others))
        await expect.poll(() => device.get(table, record.id), patiently).toMatchObject(record)
      await expect.poll(() => readImage(device, 'photo'), patiently).toBe(btoa('bytes'))
    }

    // What was sealed with the first keys can be changed on.
    await laptop.save('documents', { id: 'new', content: lines('newer') })
    await agreeOn('documents', [{ content: lines('newer') }, ...all.slice(1), page('unsent')])
    await allSynced()
  },
  90_000,
)

test('a device that has yet to hear of the new keys sends nothing that is sealed with its own', async () => {
  const laptop = await join()
  await laptop.synced()
  const putBack = await backend.backUp()
  await laptop.enableEncryption(former)
  await laptop.synced()
  laptop.line.cut()

  await putBack()
  const tablet = await join()
  await tablet.enableEncryption(present)
  await tablet.synced()
  laptop.line.fault = ({ path }) => (/^\/api\/v1\/user\/?\?/.test(path) ? { status: 500 } : undefined)
  laptop.line.mend()
  await laptop.save('documents', page('early'))
  const isSent = () => laptop.line.requests.some(({ path, method }) => method === 'POST' && path.includes('/documents'))
  await vi.waitUntil(isSent, patiently)
  expect((await account.http.request('GET', `/api/v1/${vaultId}/documents`)).data).toEqual([])
  laptop.line.fault = () => undefined
  await unlock(laptop, present)
  await agreeOn('documents', [page('early')])
  await allSynced()
}, 60_000)

test('a device that has the keys gives them back to the cloud, and makes no others', async () => {
  const laptop = await join()
  await laptop.synced()
  const putBack = await backend.backUp()
  await laptop.enableEncryption(former)
  await laptop.save('documents', page('new'))
  await laptop.synced()
  laptop.line.cut()

  await putBack()
  await account.http.request('PUT', `/api/v1/user/${account.id}`, { body: { name: 'Ada' } })
  laptop.line.mend()
  expect(await laptop.enableEncryption(present)).toBe('has keys')
  await laptop.synced()
  const tablet = await join()
  await unlock(tablet, former)
  await agreeOn('documents', [page('new')])
  await allSynced()
}, 60_000)

test('backups are put back in any order, and the recovery file of other keys replaces none', async () => {
  const laptop = await join()
  await laptop.synced()
  const older = await backend.backUp()
  await laptop.enableEncryption(former)
  await laptop.save('documents', page('first'))
  await laptop.synced()
  const { keySet } = laptop.window.controller.keys.unlocked!
  const newer = await backend.backUp()
  await laptop.synced()
  laptop.line.cut()

  await older()
  const tablet = await join()
  await tablet.enableEncryption(present)
  await tablet.save('documents', page('second'))
  await tablet.synced()
  expect(await tablet.storeKeys(keySet, true)).toBe('has keys')
  expect(isLocked(tablet)).toBe(false)

  await newer()
  await tablet.signIn(backend, account)
  await unlock(tablet, former)
  laptop.line.mend()
  await agreeOn('documents', [page('first'), page('second')])
  await allSynced()
}, 60_000)
