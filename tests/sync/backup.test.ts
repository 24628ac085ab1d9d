import { renameSync } from 'node:fs'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { NeighbourBackend } from '../harness/NeighbourBackend'
import { Device, hastenRetries, patiently, vaultId, type Row } from './Device'

let backend: NeighbourBackend
const devices: Device[] = []

beforeAll(() => {
  for (const level of ['debug', 'log', 'info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  hastenRetries()
})
// Each has its own: one that is given up for its time goes on for a while, and still puts back its backup.
beforeEach(async () => {
  backend = await NeighbourBackend.open()
})
afterEach(async () => {
  await Promise.all(devices.splice(0).map(device => device.remove()))
  await backend.remove()
})

const page = (id: string, content = `<p>${id}</p>`): Row => ({ id, title: id, content, projectId: null })
const agreeOn = (table: string, rows: object[]) =>
  Promise.all(devices.map(device => expect.poll(() => device.list(table), patiently).toMatchObject(rows)))

/** All have these words, and none twice. A line that was removed may have returned. */
const agreeOnWords = (words: string) =>
  vi.waitFor(async () => {
    const texts = await Promise.all(devices.map(async device => (await device.get('documents', 'plan'))?.['content']))
    expect(new Set(texts).size).toBe(1)
    const said = String(texts[0]).match(/\w+(?=<)/g) ?? []
    expect(said).toEqual(expect.arrayContaining(words.split(' ')))
    expect(said).toHaveLength(new Set(said).size)
    for (const device of devices) expect(await device.isSynced()).toBe(true)
  }, patiently)

test.each(['plain', 'encrypted'])(
  'after a backup is put back, the %s cloud gets all that a device has, and nothing that was deleted',
  async kind => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account, { hasFolder: true })
    devices.push(laptop)
    for (const id of ['changed', 'deleted', 'kept']) await laptop.save('documents', page(id))
    await laptop.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'kept', data: btoa('bytes') })
    await laptop.synced()
    const phone = await Device.join(backend, account)
    devices.push(phone)
    await agreeOn('documents', [{ id: 'changed' }, { id: 'deleted' }, { id: 'kept' }])
    const putBack = await backend.backUp()

    if (kind === 'encrypted') await laptop.enableEncryption()
    await laptop.save('documents', { id: 'changed', content: '<p>changed since</p>' })
    await laptop.save('images', { id: 'photo', data: btoa('other bytes') })
    await laptop.save('images', { id: 'later', name: 'ship', ext: 'png', entityId: 'kept', data: btoa('ship') })
    if (kind === 'encrypted') await vi.waitUntil(() => phone.window.controller.keys.isLocked, patiently)
    await phone.unlock()
    await phone.save('documents', page('new'))
    await phone.delete('documents', 'deleted')
    const present = [{ id: 'changed', content: '<p>changed since</p>' }, { id: 'kept' }, { id: 'new' }]
    await agreeOn('documents', present)
    for (const device of devices) await device.synced()
    phone.line.cut()
    present[2] = { id: 'new', content: '<p>new, and unsent</p>' }
    await phone.save('documents', present[2])

    await putBack()
    phone.line.mend()
    await agreeOn('documents', present)

    const tablet = await Device.join(backend, account)
    devices.push(tablet)
    await agreeOn('documents', present)
    await agreeOn('images', [{ id: 'later' }, { id: 'photo' }])
    for (const [id, bytes] of [
      ['photo', 'other bytes'],
      ['later', 'ship'],
    ] as const) {
      const asked = { vaultId, entity: { id } }
      await expect
        .poll(() => tablet.window.ask('database retrieve decrypted image', asked), patiently)
        .toBe(btoa(bytes))
    }
    for (const device of devices) await device.synced()
  },
  90_000,
)

test.each(['the laptop', 'the phone', 'neither'])(
  'after a backup is put back, all get what any device had, and nothing that was deleted, also when %s comes first',
  async first => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account, { hasFolder: true })
    devices.push(laptop)
    await laptop.save('documents', page('old', '<p>one</p><p>two</p>'))
    await laptop.synced()
    const phone = await Device.join(backend, account)
    devices.push(phone)
    await agreeOn('documents', [{ id: 'old' }])
    const putBack = await backend.backUp()

    await laptop.save('documents', page('gone'))
    await laptop.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'old', data: btoa('bytes') })
    await laptop.save('documents', page('new', '<p>Call Ada today</p><p>Buy milk</p>'))
    await laptop.save('documents', { id: 'old', content: '<p>one</p><p>two and more</p>' })
    await agreeOn('documents', [{ id: 'gone' }, { id: 'new' }, { id: 'old', content: '<p>one</p><p>two and more</p>' }])
    await agreeOn('images', [{ id: 'photo' }])
    phone.line.cut()
    await laptop.delete('documents', 'gone')
    await laptop.delete('images', 'photo')
    await laptop.save('documents', { id: 'new', content: '<p>Phone Ada tomorrow</p>' })
    await laptop.save('documents', { id: 'old', content: '<p>quite another</p>' })
    await laptop.synced()
    laptop.line.cut()

    await putBack()
    for (const { line } of devices) line.requests.splice(0)
    const hasSent = ({ line }: Device) => line.writes.some(({ path }) => path.includes('/documents'))
    if (first === 'neither') {
      // Each knows what the backup holds before the other one sends what it had.
      const bothSend = () => vi.waitUntil(() => devices.every(hasSent), patiently)
      for (const { line } of devices)
        line.before = async request => {
          if (line.writes.includes(request) && request.path.includes('/documents')) await bothSend()
        }
    }
    for (const device of first === 'the phone' ? [phone, laptop] : devices) {
      device.line.mend()
      if (first === 'neither') continue
      await vi.waitUntil(() => hasSent(device), patiently)
      await device.synced()
    }
    await agreeOn('documents', [
      { id: 'new', content: '<p>Call Ada today</p><p>Buy milk</p><p>Phone Ada tomorrow</p>' },
      { id: 'old', content: '<p>one</p><p>two and more</p><p>quite another</p>' },
    ])
    await agreeOn('images', [])
    for (const device of devices) await device.synced()
  },
  90_000,
)

const lines = (...texts: string[]) => texts.map(text => `<p>${text}</p>`).join('')

test.each([
  { kind: 'plain', first: 'a device that has missed it all', isBefore: true },
  { kind: 'plain', first: 'a device that has missed a part', isBefore: false },
  { kind: 'plain', first: 'a device that has missed a restart too', isBefore: false, isRestarted: true },
  { kind: 'encrypted', first: 'a device that has missed a part', isBefore: false },
  { kind: 'plain', first: 'a new device' },
])(
  'after a backup is put back, all that a $kind page says anywhere stays although $first writes first',
  async ({ isBefore, isRestarted, kind }) => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account, { hasFolder: true })
    devices.push(laptop)
    if (kind === 'encrypted') await laptop.enableEncryption()
    await laptop.save('documents', page('plan', lines('one', 'two', 'three', 'four', 'five')))
    await laptop.synced()
    const phone = isBefore === undefined ? undefined : await Device.join(backend, account)
    if (phone) devices.push(phone)
    await agreeOn('documents', [{ id: 'plan' }])
    const putBack = await backend.backUp()

    if (isBefore) phone!.line.cut()
    await laptop.save('documents', { id: 'plan', content: lines('one', 'two', 'three', 'half', 'four', 'five') })
    if (!isBefore) await agreeOn('documents', [{ content: lines('one', 'two', 'three', 'half', 'four', 'five') }])
    phone?.line.cut()
    await laptop.save('documents', { id: 'plan', content: lines('zero', 'one', 'three', 'four', 'five') })
    await laptop.synced()
    if (isRestarted) {
      await backend.kill()
      await backend.start()
      await laptop.save('projects', { id: 'since', name: 'Since', type: 'folder' })
      await laptop.synced()
    }
    laptop.line.cut()
    await putBack()

    phone?.line.mend()
    const writer = phone ?? (await Device.join(backend, account))
    if (!phone) devices.push(writer)
    await expect.poll(() => writer.get('documents', 'plan'), patiently).toBeDefined()
    const { content } = (await writer.get('documents', 'plan'))!
    const written = String(content).replace(lines('five'), lines('new'))
    await writer.save('documents', { id: 'plan', content: written })
    await writer.synced()
    laptop.line.mend()
    await agreeOnWords('zero one three four new')
  },
  90_000,
)

test.each(['cut off', 'killed'])(
  'a newer backup, an older one and that once more are put back while a device is %s, and what was there last stays',
  async how => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account, { hasFolder: true })
    devices.push(laptop)
    await laptop.save('documents', page('plan', lines('one', 'two', 'three')))
    await laptop.save('documents', page('gone'))
    await laptop.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'plan', data: btoa('old') })
    await laptop.synced()
    const phone = await Device.join(backend, account, { hasFolder: true })
    devices.push(phone)
    await agreeOn('images', [{ id: 'photo' }])
    const older = await backend.backUp()
    await phone.save('documents', page('new'))
    await phone.save('documents', { id: 'plan', content: lines('one', 'two', 'half', 'three') })
    await agreeOn('documents', [{ id: 'gone' }, { id: 'new' }, { content: lines('one', 'two', 'half', 'three') }])
    const newer = await backend.backUp()
    await laptop.delete('documents', 'gone')
    await laptop.save('images', { id: 'photo', data: btoa('new') })
    await laptop.save('documents', { id: 'plan', content: lines('one', 'half', 'three') })
    const agree = async () => {
      await agreeOn('documents', [{ id: 'new' }, { id: 'plan', content: lines('one', 'half', 'three') }])
      for (const device of devices) await expect.poll(() => device.files()['tram.png'], patiently).toBe('new')
      for (const device of devices) await device.synced()
    }
    await agree()

    const away = [phone, laptop, phone]
    for (const putBack of [newer, older, older]) {
      const device = away.pop()!
      await (how === 'killed' ? device.kill() : device.line.cut())
      await putBack()
      await devices.find(other => other !== device)!.synced()
      await (how === 'killed' ? device.start() : device.line.mend())
    }
    devices.push(await Device.join(backend, account, { hasFolder: true }))
    await agree()
  },
  90_000,
)

const withHalf = 'laptop: one two half three'
const withoutHalf = 'laptop: one two three'

/** The first backup holds "one", "two" and "three". */
test.each([
  {
    name: 'a line that was removed while a device was away may return with that',
    steps: [withHalf, 'phone leaves', withoutHalf, 'put back 0', `${withoutHalf} four`, 'put back 0', 'phone returns'],
    text: 'one two half three four',
  },
  {
    name: 'a line that all have removed stays so, also when a restart is forgotten',
    steps: ['restart', 'laptop: one three', 'put back 0'],
    text: 'one three',
  },
  {
    name: 'a line that was removed and written again stays, although a device returns that only knows of the former',
    steps: ['phone: one three', 'phone leaves', 'laptop: one two three', 'put back 0', 'phone returns'],
    text: 'one two three',
  },
  {
    name: 'a line that only the newer one has stays, although somebody has written in the older one',
    steps: [
      ...['phone leaves', `${withoutHalf} new`, 'back up', 'laptop leaves', 'put back 0', 'phone returns'],
      ...['phone: one two three other', 'put back 1', 'laptop returns'],
    ],
    text: 'one two three new other',
  },
])(
  'after several backups are put back, $name',
  async ({ steps, text }) => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account, { hasFolder: true })
    devices.push(laptop)
    await laptop.save('documents', page('plan', lines('one', 'two', 'three')))
    await laptop.synced()
    const phone = await Device.join(backend, account)
    devices.push(phone)
    await agreeOn('documents', [{ id: 'plan' }])
    const backups = [await backend.backUp()]

    const textOf = async (device: Device) => (await device.get('documents', 'plan'))?.['content']
    const inCloud = async () => {
      const { data } = await account.http.request<Row>('GET', `/api/v1/${vaultId}/documents/plan`)
      return data?.['content']
    }
    const present = new Set(devices)
    const acts: Record<string, (device: Device, words: string[]) => unknown> = {
      leaves: device => present.delete(device) && device.line.cut(),
      returns: device => present.add(device) && device.line.mend(),
      up: async () => backups.push(await backend.backUp()),
      back: (_device, [, , place]) => backups[Number(place)]!(),
      restart: () => backend.kill().then(() => backend.start()),
    }
    for (const step of steps) {
      const [who, act = who!, ...words] = step.split(' ')
      const device = who!.startsWith('phone') ? phone : laptop
      const write = () => device.save('documents', { id: 'plan', content: lines(act, ...words) })
      await (who!.endsWith(':') ? write() : acts[act]!(device, step.split(' ')))
      const agree = async () => {
        const texts = await Promise.all([inCloud(), ...[...present].map(textOf)])
        expect(new Set(texts).size).toBe(1)
        for (const other of present) expect(await other.isSynced()).toBe(true)
      }
      if (present.size > 0) await vi.waitFor(agree, patiently)
    }
    const written = String(await textOf(phone)).match(/\w+(?=<)/g)
    expect(written?.sort()).toEqual(text.split(' ').sort())
  },
  90_000,
)

test('a page that is deleted after a backup was put back stays if it has words that only another device has seen', async () => {
  const account = await backend.register()
  const laptop = await Device.join(backend, account)
  devices.push(laptop)
  await laptop.save('documents', page('plan', lines('one')))
  await laptop.save('documents', page('seen', lines('one')))
  await laptop.synced()
  const phone = await Device.join(backend, account)
  devices.push(phone)
  await agreeOn('documents', [{ id: 'plan' }, { id: 'seen' }])
  const putBack = await backend.backUp()
  await laptop.save('documents', { id: 'seen', content: lines('one', 'two') })
  await agreeOn('documents', [{ id: 'plan' }, { content: lines('one', 'two') }])
  phone.line.cut()
  await laptop.save('documents', { id: 'plan', content: lines('one', 'two') })
  await laptop.synced()
  laptop.line.cut()

  await putBack()
  const sent = phone.line.writes.length
  phone.line.mend()
  await vi.waitUntil(() => phone.line.writes.length > sent, patiently)
  await phone.synced()
  for (const id of ['plan', 'seen']) await phone.delete('documents', id)
  await phone.synced()
  laptop.line.mend()
  await agreeOn('documents', [{ id: 'plan', content: lines('one', 'two') }])
  for (const device of devices) await device.synced()
}, 90_000)

const listVaults = async ({ window }: Device) => (await window.list('', 'vaults')).map(({ type }) => type)

test.each([
  { name: 'deleted stays deleted', isDeleted: true, left: [] },
  { name: 'taken out of the cloud stays on its device alone', left: ['local'] },
  {
    name: 'deleted comes back with what a new device has written in it',
    isDeleted: true,
    isUsed: true,
    left: ['remote'],
  },
  {
    name: 'taken out of the cloud stays so also while a new device writes in the old one',
    isUsed: true,
    left: ['local'],
  },
])(
  'after a backup is put back, a vault that was $name',
  async ({ isDeleted, isUsed, left }) => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account)
    devices.push(laptop)
    await laptop.save('documents', page('plan'))
    await laptop.synced()
    const phone = await Device.join(backend, account)
    devices.push(phone)
    await agreeOn('documents', [{ id: 'plan' }])
    const putBack = await backend.backUp()
    const deletion = { table: 'vaults', payload: { vaultId: '', entity: { id: vaultId } } }
    if (isDeleted) await laptop.window.ask('database delete', deletion)
    // Its connection may still be broken from the backup.
    else await expect.poll(() => laptop.leaveCloud(), patiently).toBe('left')
    await expect.poll(() => listVaults(phone), patiently).toEqual([])
    for (const { line } of devices) line.cut()

    await putBack()
    if (isUsed) {
      const tablet = await Device.join(backend, account)
      devices.push(tablet)
      await expect.poll(() => tablet.list('documents'), patiently).toHaveLength(1)
      await tablet.save('documents', page('since'))
      await tablet.synced()
    }
    for (const { line } of devices) line.mend()
    const inCloud = async () => (await account.http.request('GET', '/api/v1/vaults')).data
    await expect.poll(inCloud, patiently).toHaveLength(isUsed ? 1 : 0)
    await expect.poll(() => listVaults(laptop), patiently).toEqual(left)
    await expect.poll(() => listVaults(phone), patiently).toEqual(isUsed ? ['remote'] : [])
    if (isUsed)
      await expect.poll(() => phone.list('documents'), patiently).toMatchObject([{ id: 'plan' }, { id: 'since' }])
    if (!isDeleted) expect(await laptop.list('documents')).toMatchObject([{ id: 'plan' }])
  },
  90_000,
)

test('a vault that is younger than the backup returns to the cloud when its owner has signed in again', async () => {
  const account = await backend.register()
  const putBack = await backend.backUp()
  const laptop = await Device.join(backend, account)
  devices.push(laptop)
  await laptop.save('documents', page('new'))
  await laptop.synced()
  await putBack()
  await laptop.signIn(backend, account)
  const { data: tokens } = await backend.auth.login(account.email, account.password)
  const http = backend.http(tokens!.accessToken)
  await expect
    .poll(async () => (await http.request('GET', `/api/v1/${vaultId}/documents`)).data, patiently)
    .toHaveLength(1)
  const phone = await Device.join(backend, account)
  devices.push(phone)
  await agreeOn('documents', [{ id: 'new' }])
}, 90_000)

test.each(['a device that has missed them', 'a device that fetches those of the backup'])(
  'after a backup is put back, the latest bytes of a picture reach everybody although %s comes first',
  async first => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account, { hasFolder: true })
    devices.push(laptop)
    await laptop.save('documents', page('trip'))
    await laptop.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'trip', data: btoa('old') })
    await laptop.synced()
    const phone = await Device.join(backend, account, { hasFolder: true })
    devices.push(phone)
    const pictureOf = (device: Device) => device.files()['tram.png']
    await expect.poll(() => pictureOf(phone), patiently).toBe('old')
    const putBack = await backend.backUp()

    const isFetch = (path: string) => path.includes('/images/photo')
    phone.line.fault = ({ method, path }) => (method === 'GET' && isFetch(path) ? { status: 503 } : undefined)
    await laptop.save('images', { id: 'photo', data: btoa('new') })
    await laptop.synced()
    const stampOf = async (device: Device) => (await device.get('images', 'photo'))?.['dataStamp']
    const stamp = await stampOf(laptop)
    await expect.poll(() => stampOf(phone), patiently).toBe(stamp)
    laptop.line.cut()
    const isEarly = first.includes('fetches')
    if (isEarly) phone.line.fault = ({ path }) => (isFetch(path) ? undefined : { status: 503 })
    else phone.line.cut()
    await putBack()
    const asked = phone.line.requests.length
    if (isEarly) await vi.waitUntil(() => phone.line.requests.slice(asked).some(({ path }) => isFetch(path)), patiently)
    phone.line.fault = () => undefined
    phone.line.mend()
    await phone.save('images', { id: 'photo', name: 'tram' })
    await phone.synced()

    laptop.line.mend()
    for (const device of devices) await expect.poll(() => pictureOf(device), patiently).toBe('new')
    for (const device of devices) await device.synced()
    expect(devices.map(pictureOf)).toEqual(['new', 'new'])
  },
  90_000,
)

test('after a backup is put back, a picture is sent although its file is just getting another name', async () => {
  const account = await backend.register()
  const laptop = await Device.join(backend, account, { hasFolder: true })
  devices.push(laptop)
  await laptop.save('documents', page('trip'))
  await laptop.synced()
  const putBack = await backend.backUp()
  const phone = await Device.join(backend, account)
  devices.push(phone)
  await expect.poll(() => phone.get('documents', 'trip'), patiently).toBeDefined()
  await phone.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'trip', data: btoa('bytes') })
  await expect.poll(() => laptop.files()['tram.png'], patiently).toBe('bytes')
  await laptop.synced()
  for (const { line } of devices) line.cut()

  const { disk } = laptop.window
  const answer = disk.answer.bind(disk)
  let noteLook = () => {}
  const isLookedFor = new Promise<void>(resolve => (noteLook = resolve))
  vi.spyOn(disk, 'answer').mockImplementation(async (operation, payload) => {
    if (operation === 'attachment:move') await isLookedFor
    const result = await answer(operation, payload)
    if (operation === 'image:read') noteLook()
    return result
  })
  await laptop.save('images', { id: 'photo', name: 'ship' })
  await putBack()
  laptop.line.mend()
  const tablet = await Device.join(backend, account, { hasFolder: true })
  devices.push(tablet)
  await expect.poll(() => tablet.files()['ship.png'], patiently).toBe('bytes')
}, 90_000)

test.each(['plain', 'encrypted'])(
  'after a backup is put back, a picture of the %s vault whose disk is away is sent when that is there again',
  async kind => {
    const account = await backend.register()
    const laptop = await Device.join(backend, account, { hasFolder: true })
    devices.push(laptop)
    if (kind === 'encrypted') await laptop.enableEncryption()
    await laptop.save('documents', page('trip'))
    await laptop.synced()
    const putBack = await backend.backUp()
    const phone = await Device.join(backend, account)
    devices.push(phone)
    await phone.save('images', { id: 'photo', name: 'tram', ext: 'png', entityId: 'trip', data: btoa('bytes') })
    await expect.poll(() => laptop.files()['tram.png'], patiently).toBe('bytes')
    for (const { line } of devices) line.cut()

    const elsewhere = `${laptop.folder} elsewhere`
    renameSync(laptop.folder, elsewhere)
    await putBack()
    laptop.line.mend()
    await expect.poll(async () => (await laptop.get('images', 'photo'))?.['remoteUri'], patiently).toBeNull()
    renameSync(elsewhere, laptop.folder)
    const [vault] = await laptop.window.list('', 'vaults')
    await laptop.window.ask('database load vault changes', { payload: vault })
    const tablet = await Device.join(backend, account, { hasFolder: true })
    devices.push(tablet)
    await expect.poll(() => tablet.files()['tram.png'], patiently).toBe('bytes')
  },
  90_000,
)

test('after a backup is put back, a picture of a folder is sent although a device that never had it comes first', async () => {
  const account = await backend.register()
  const laptop = await Device.join(backend, account, { hasFolder: true })
  devices.push(laptop)
  await laptop.writeFile('Trip.md', 'rain')
  await laptop.synced()
  const browser = await Device.join(backend, account)
  devices.push(browser)
  const putBack = await backend.backUp()
  await laptop.writeFile('tram.png', 'bytes')
  await laptop.writeFile('Trip.md', '![](tram.png)')
  await expect
    .poll(() => browser.list('images'), patiently)
    .toMatchObject([{ remoteUri: expect.any(String) as string }])
  await laptop.synced()
  await laptop.kill()

  await putBack()
  const inCloud = async () => (await account.http.request('GET', `/api/v1/${vaultId}/images`)).data
  await expect.poll(inCloud, patiently).toHaveLength(1)
  await laptop.start()
  const tablet = await Device.join(backend, account, { hasFolder: true })
  devices.push(tablet)
  await expect.poll(() => tablet.files()['tram.png'], patiently).toBe('bytes')
}, 90_000)
