import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { findFiles } from '../harness/findFiles'
import { startBackend, type BackendProcess, type TestAccount } from '../harness/startBackend'
import { Device, hastenRetries, patiently, vaultId, type Row } from './Device'

vi.setConfig({ testTimeout: 120_000 })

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

/** What a stranger gets at the address that the page or the folder has had. */
async function visit(kind: 'documents' | 'projects', address: unknown): Promise<number> {
  return (await backend.http().request('GET', `/api/sharing/${kind}/${String(address)}`)).status
}

const wordOf = (way: string) => `zanzibar${way}`

/** A published page in a published folder of its own. Its word stands in its title, its text and its picture. */
async function publish(device: Device, way: string): Promise<void> {
  const word = wordOf(way)
  const name = way.endsWith('Folder') ? word : 'Trips'
  await device.save('projects', { id: `folder-${way}`, name, type: 'folder', sharingUuid: crypto.randomUUID() })
  const content = `<p>${word}</p><image-component id="image-${way}"></image-component>`
  const sharingUuid = crypto.randomUUID()
  await device.save('documents', { id: way, title: word, content, projectId: `folder-${way}`, sharingUuid })
  await device.save('images', { id: `image-${way}`, entityId: way, name: word, ext: 'png', data: btoa(word) })
}

const ends = {
  unpublished: device => device.save('documents', { id: 'unpublished', sharingUuid: null }),
  archived: device => device.save('documents', { id: 'archived', archived: true }),
  deleted: device => device.delete('documents', 'deleted'),
  unpublishedFolder: async device => {
    await device.save('projects', { id: 'folder-unpublishedFolder', sharingUuid: null })
    await device.save('documents', { id: 'unpublishedFolder', sharingUuid: null })
  },
  archivedFolder: device => device.archive('projects', 'folder-archivedFolder'),
  deletedFolder: device => device.delete('projects', 'folder-deletedFolder'),
} satisfies Record<string, (device: Device) => Promise<unknown>>

test('of what an encrypted account publishes no longer, nothing can be read in the folder of the backend', async () => {
  const laptop = await join()
  await laptop.enableEncryption()
  const ways = Object.keys(ends)
  for (const way of ways) await publish(laptop, way)
  await laptop.synced()
  const pages = await Promise.all(ways.map(way => laptop.get('documents', way)))
  const areOpen = () => Promise.all(pages.map(page => visit('documents', page!['sharingUuid'])))
  await expect.poll(areOpen, patiently).toEqual(ways.map(() => 200))

  // From now on it keeps the rows that are replaced, for backups.
  await backend.stop()
  const words = ways.map(wordOf)
  const listLeft = async () => {
    const files = await Promise.all(words.map(word => findFiles(backend.data, [word])))
    return words.filter((_word, index) => files[index]!.length > 0)
  }
  expect(await listLeft()).toEqual(words)
  await backend.start()

  for (const end of Object.values(ends)) await end(laptop)
  await expect.poll(areOpen, patiently).toEqual(ways.map(() => 404))
  await expect
    .poll(async () => {
      await laptop.synced()
      await backend.stop()
      const left = await listLeft()
      await backend.start()
      return left
    }, patiently)
    .toEqual([])

  // Coming back from the archive publishes nothing.
  await laptop.save('documents', { id: 'archived', archived: false })
  await laptop.synced()
  expect((await laptop.get('documents', 'archived'))!['sharingUuid']).toBeNull()
})

test('a picture stays readable for as long as one of the pages that show it is published', async () => {
  const laptop = await join()
  await laptop.enableEncryption()
  const image = { id: 'lake', entityId: 'elsewhere', name: 'lake', ext: 'png', data: btoa('<svg id="lake"/>') }
  const content = '<p>Lake</p><image-component id="lake"></image-component>'
  const show = (id: string) =>
    laptop.save('documents', { id, title: id, content, sharingUuid: `of-${id}-${account.id}` })
  // Their picture can come before and after them.
  await show('first')
  await laptop.window.quiet()
  await laptop.save('images', image)
  await show('second')
  const see = async (id: string) => {
    const path = `/api/images/sharing/of-${id}-${account.id}/lake`
    return (await backend.http().request('GET', path, { read: 'text' })).data
  }
  await expect
    .poll(() => Promise.all(['first', 'second'].map(see)), patiently)
    .toEqual(['<svg id="lake"/>', '<svg id="lake"/>'])

  await laptop.save('documents', { id: 'first', sharingUuid: null })
  await laptop.synced()
  await laptop.kill()
  await laptop.start()
  await laptop.synced()
  expect(await see('second')).toBe('<svg id="lake"/>')
  await laptop.save('documents', { id: 'second', archived: true })
  await expect.poll(async () => (await laptop.get('images', 'lake'))?.['hasSealedBytes'], patiently).toBe(true)
  await backend.stop()
  expect(await findFiles(backend.data, ['<svg id="lake"/>'])).toEqual([])
  await backend.start()
})

test.each(['a plain', 'an encrypted'])(
  '%s vault that was out of the cloud publishes nothing when it is back',
  async kind => {
    const laptop = await join({ hasFolder: true })
    if (kind === 'an encrypted') await laptop.enableEncryption()
    const address = crypto.randomUUID()
    await laptop.save('projects', { id: 'trips', name: 'Trips', type: 'folder', sharingUuid: address })
    const rome = { id: 'rome', title: 'Rome', content: '<p>Rome</p>', projectId: 'trips' }
    await laptop.save('documents', { ...rome, sharingUuid: crypto.randomUUID() })
    const addresses = async () => (await laptop.list('documents')).map(page => page['sharingUuid'] ?? null)
    await laptop.synced()
    expect(await visit('projects', address)).toBe(200)

    expect(await laptop.leaveCloud()).toBe('left')
    await expect.poll(addresses, patiently).toEqual([null])
    // Earlier versions left the folder its address.
    const { Projects } = laptop.window.controller
    await Projects.modify(vaultId, { sharingUuid: address }, { id: 'trips' })
    await laptop.save('documents', { id: 'diary', title: 'Diary', content: '<p>Diary</p>', projectId: 'trips' })
    const timesOf = (rows: Row[]) => rows.map(({ updatedAt }) => updatedAt)
    const times = timesOf(await laptop.list('documents'))

    await laptop.window.save('', 'vaults', { id: vaultId, type: 'remote' })
    await expect
      .poll(async () => (await account.http.request('GET', `/api/v1/${vaultId}/documents`)).data, patiently)
      .toHaveLength(2)
    await laptop.synced()
    expect([await visit('projects', address), await addresses()]).toEqual([404, [null, null]])
    expect(timesOf(await laptop.list('documents'))).toEqual(times)
  },
)

test.each(['a plain', 'an encrypted'])('in %s vault what is moved keeps what it had', async kind => {
  const laptop = await join()
  if (kind === 'an encrypted') await laptop.enableEncryption()
  const phone = await join()
  const [folder, page] = [crypto.randomUUID(), crypto.randomUUID()]
  await laptop.save('projects', { id: 'trips', name: 'Trips', type: 'folder', sharingUuid: folder })
  const rome = { id: 'rome', title: 'Rome', content: '<p>Rome</p>', projectId: 'trips', sharingUuid: page }
  await laptop.save('documents', rome)
  await laptop.save('documents', { id: 'diary', title: 'Diary', content: '<p>Diary</p>' })
  await laptop.save('documents', { id: 'diary', projectId: 'trips' })
  await laptop.save('documents', { id: 'rome', projectId: null })
  for (const device of devices) await device.synced()
  expect([await visit('projects', folder), await visit('documents', page)]).toEqual([200, 200])
  await expect.poll(() => phone.get('documents', 'diary'), patiently).toMatchObject({ projectId: 'trips' })
  await phone.save('documents', { id: 'diary', content: '<p>Dear diary</p>' })
  for (const device of devices) await device.synced()
  const { data } = await backend.http().request<{ documents: Row[] }>('GET', `/api/sharing/projects/${folder}`)
  expect(data?.documents).toEqual([])
  for (const device of devices) expect((await device.get('documents', 'diary'))?.['sharingUuid'] ?? null).toBeNull()
})

test.each([
  { kind: 'a plain', last: 'the publication' },
  { kind: 'an encrypted', last: 'the publication' },
  { kind: 'a plain', last: 'the withdrawal' },
  { kind: 'an encrypted', last: 'the withdrawal' },
])('in $kind vault, what one device withdraws while another publishes it is private ($last is later)', async how => {
  const laptop = await join()
  if (how.kind === 'an encrypted') await laptop.enableEncryption()
  const phone = await join()
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
  await laptop.save('documents', { id: 'diary', title: 'Diary', content: '<p>a</p>', sharingUuid: first })
  await expect.poll(async () => (await phone.get('documents', 'diary'))?.['sharingUuid'], patiently).toBe(first)

  phone.line.cut()
  const withdraw = () => laptop.save('documents', { id: 'diary', sharingUuid: null })
  const publish = async () => {
    for (const sharingUuid of [null, second]) await phone.save('documents', { id: 'diary', sharingUuid })
  }
  for (const act of how.last === 'the publication' ? [withdraw, publish] : [publish, withdraw]) {
    await act()
    await new Promise(resolve => setTimeout(resolve, 20))
  }
  await laptop.synced()
  await phone.save('documents', { id: 'diary', content: '<p>b</p>' })
  phone.line.mend()

  const isPrivate = expect.objectContaining({ content: '<p>b</p>', sharingUuid: null }) as object
  const diaries = async () => {
    for (const device of devices) await device.synced()
    return Promise.all(devices.map(device => device.get('documents', 'diary')))
  }
  await expect.poll(diaries, patiently).toEqual([isPrivate, isPrivate])
  expect(await Promise.all([first, second].map(address => visit('documents', address)))).toEqual([404, 404])
})

test.each(['a plain', 'an encrypted'])(
  'in %s vault, a page that comes back after its deletion because somebody has written in it is private',
  async kind => {
    const laptop = await join()
    if (kind === 'an encrypted') await laptop.enableEncryption()
    const phone = await join()
    const address = crypto.randomUUID()
    await laptop.save('documents', { id: 'rome', title: 'Rome', content: '<p>a</p>', sharingUuid: address })
    await expect.poll(async () => (await phone.get('documents', 'rome'))?.['sharingUuid'], patiently).toBe(address)

    laptop.line.cut()
    await laptop.delete('documents', 'rome')
    await phone.save('documents', { id: 'rome', content: '<p>b</p>' })
    await phone.synced()
    laptop.line.mend()
    const isPrivate = expect.objectContaining({ content: '<p>b</p>', sharingUuid: null }) as object
    const pages = () => Promise.all(devices.map(device => device.get('documents', 'rome')))
    await expect.poll(pages, patiently).toEqual([isPrivate, isPrivate])
    expect(await visit('documents', address)).toBe(404)
  },
)

test('a public page that gets private words from the page of another device is private', async () => {
  const [laptop, phone] = [await join(), await join()]
  for (const device of devices) device.line.cut()
  const day = { title: '2026-12-24', dailyDoc: '2026-12-24' }
  const createdAt = '2026-12-24T10:00:00.000Z'
  const first = { ...day, id: 'first', content: '<p>Lunch</p>', sharingUuid: crypto.randomUUID(), createdAt }
  await phone.save('documents', first)
  await laptop.save('documents', { ...day, id: 'second', content: '<p>Dear diary</p>' })
  for (const device of devices) device.line.mend()
  const isPrivate = expect.objectContaining({ id: 'first', sharingUuid: null }) as object
  const pages = async () => {
    for (const device of devices) await device.synced()
    return Promise.all(devices.map(device => device.list('documents')))
  }
  await expect.poll(pages, patiently).toEqual([[isPrivate], [isPrivate]])
})

test.each(['a plain', 'an encrypted'])(
  'visitors see the pictures that a page names by their paths in %s vault, and no private one of the same name',
  async kind => {
    const laptop = await join({ hasFolder: true })
    if (kind === 'an encrypted') await laptop.enableEncryption()
    // A new picture lies beside its page.
    for (const [name, folder] of [
      ['bay', 'img'],
      ['me', 'diary'],
    ] as const) {
      await laptop.save('projects', { id: folder, name: folder, type: 'folder' })
      await laptop.save('documents', { id: `with-${name}`, title: name, content: '<p></p>', projectId: folder })
      const picture = { id: name, entityId: `with-${name}`, folderId: folder, name, ext: 'png' }
      await laptop.save('images', { ...picture, data: btoa(`<svg id="${name}"/>`) })
    }
    const content = '<ul><li><p>See ![](/img/bay.png) ![](me.png) ![](img/me.png)</p></li></ul>'
    const address = crypto.randomUUID()
    await laptop.save('documents', { id: 'page', title: 'Page', content, sharingUuid: address })

    const see = async (id: string) => {
      const path = `/api/images/sharing/${address}/${id}`
      const { status, data } = await backend.http().request('GET', path, { read: 'text' })
      return status === 200 ? data : status
    }
    await expect.poll(() => Promise.all(['bay', 'me'].map(see)), patiently).toEqual(['<svg id="bay"/>', 404])
    const { data } = await backend.http().request('GET', `/api/sharing/documents/${address}`)
    const shown = JSON.stringify(data).matchAll(/<image-component[^>]* id=\\"(\w+)/g)
    expect([...shown].map(([, id]) => id)).toEqual(['bay'])

    // A device that has no folder cannot tell which paths lead there. It seals again what is public no longer.
    if (kind === 'a plain') return
    const phone = await join()
    const isSealed = async () => (await phone.get('images', 'sun'))?.['hasSealedBytes']
    await phone.save('documents', { id: 'other', title: 'Other', content: '', sharingUuid: crypto.randomUUID() })
    await phone.save('images', { id: 'sun', entityId: 'other', name: 'sun', ext: 'png', data: btoa('the sun') })
    await expect.poll(isSealed, patiently).toBe(false)
    await phone.save('documents', { id: 'other', sharingUuid: null })
    await expect.poll(isSealed, patiently).toBe(true)
    for (const device of [phone, laptop]) await device.synced()
    expect(await see('bay')).toBe('<svg id="bay"/>')
  },
)

test.each(['a plain', 'an encrypted'])(
  'in %s vault, what is published or withdrawn is said to be so when the cloud has heard of it',
  async kind => {
    const laptop = await join()
    if (kind === 'an encrypted') await laptop.enableEncryption()
    await laptop.save('projects', { id: 'trips', name: 'Trips', type: 'folder' })
    await laptop.save('documents', { id: 'rome', title: 'Rome', content: '<p>Rome</p>' })
    await laptop.synced()
    const addressOf = (table: string, id: string) =>
      laptop.window.ask('database get public address', { vaultId, table, id })
    const shown = () => Promise.all([addressOf('projects', 'trips'), addressOf('documents', 'rome')])

    const addresses = [crypto.randomUUID(), crypto.randomUUID()]
    let before = ['', '']
    for (const after of [addresses, ['', '']]) {
      laptop.line.cut()
      const [folder, page] = after
      await laptop.save('projects', { id: 'trips', sharingUuid: folder || null })
      await laptop.save('documents', { id: 'rome', sharingUuid: page || null })
      await laptop.window.quiet()
      expect(await shown()).toEqual(before)
      laptop.line.mend()
      await expect.poll(shown, patiently).toEqual(after)
      before = after
    }
  },
)
