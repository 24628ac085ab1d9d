import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { startBackend, type BackendProcess } from '../harness/startBackend'
import { Device, hastenRetries, patiently } from './Device'

let backend: BackendProcess
let devices: Device[] = []

beforeAll(async () => {
  for (const level of ['debug', 'log', 'info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  backend = await startBackend()
  hastenRetries()
})
afterEach(() => Promise.all(devices.splice(0).map(device => device.remove())))
afterAll(() => backend.remove())

const item = (id: string, completed = false) =>
  `<li><div data-type="taskItemContent" id="${id}" completed="${completed}">${id}</div></li>`

/** Both hold the page "list". */
async function start(content: string, isSealed = false) {
  const account = await backend.register()
  const laptop = await Device.join(backend, account, { hasFolder: true })
  devices = [laptop]
  if (isSealed) await laptop.enableEncryption()
  await laptop.save('documents', { id: 'list', title: 'List', content, projectId: null })
  await laptop.synced()
  const phone = await Device.join(backend, account)
  devices = [laptop, phone]
  await expect.poll(() => phone.get('documents', 'list'), patiently).toBeDefined()
  return { laptop, phone }
}

async function textOf(device: Device): Promise<string> {
  return String((await device.get('documents', 'list'))?.['content'])
}

/** As an editor does it, which names the text that it shows. */
async function edit(device: Device, change: (text: string) => string): Promise<void> {
  const basedOn = await textOf(device)
  await device.save('documents', { id: 'list', basedOn, content: change(basedOn) })
}

const tick = (id: string) => (text: string) => text.replace(item(id), item(id, true))

/** Once both devices have come to rest. */
async function agreedText(): Promise<string> {
  for (const device of devices) await device.synced()
  await expect.poll(async () => (await textOf(devices[0]!)) === (await textOf(devices[1]!)), patiently).toBe(true)
  await wait(1000)
  for (const device of devices) await device.synced()
  expect(await textOf(devices[0]!)).toBe(await textOf(devices[1]!))
  return textOf(devices[0]!)
}

test('six ticks of two devices within two seconds all stay', async () => {
  const ids = ['a', 'b', 'c', 'd', 'e', 'f', 'g']
  const { laptop, phone } = await start(`<ul>${ids.map(id => item(id)).join('')}</ul>`)
  const tickAll = async (device: Device, own: string[]) => {
    for (const id of own) {
      await edit(device, tick(id))
      await wait(Math.random() * 600)
    }
  }
  await Promise.all([tickAll(laptop, ['a', 'c', 'e']), tickAll(phone, ['b', 'd', 'f'])])
  const ticked = [...(await agreedText()).matchAll(/completed="true">(\w)/g)].map(([, id]) => id)
  expect(ticked).toEqual(['a', 'b', 'c', 'd', 'e', 'f'])
})

test('what was ticked offline joins a line that was added meanwhile, and no version is made of it', async () => {
  const { laptop, phone } = await start(`<ul>${item('a')}${item('b')}${item('c')}</ul>`)
  phone.line.cut()
  await edit(phone, tick('a'))
  await edit(phone, tick('b'))
  await edit(laptop, text => text.replace('</ul>', `${item('d')}</ul>`))
  await laptop.synced()
  phone.line.mend()
  expect(await agreedText()).toBe(`<ul>${item('a', true)}${item('b', true)}${item('c')}${item('d')}</ul>`)
  const joining = (await phone.list('versions')).filter(({ clientId }) => clientId === 'sync')
  expect(joining).toEqual([])
})

test.each(['plain', 'encrypted'])(
  'of two people who write in one %s page no word is lost or doubled',
  async kind => {
    const { laptop, phone } = await start('<p>Ada:</p><p>Bob:</p>', kind === 'encrypted')
    const numbers = Array.from({ length: 40 }, (_, number) => number)
    const write = async (device: Device, name: string) => {
      for (const number of numbers) {
        await edit(device, text => text.replace(new RegExp(`(${name}:.*?)</p>`), `$1 ${number}</p>`))
        await wait(Math.random() * 100)
      }
    }
    await Promise.all([write(laptop, 'Ada'), write(phone, 'Bob')])
    const written = numbers.join(' ')
    expect(await agreedText()).toBe(`<p>Ada: ${written}</p><p>Bob: ${written}</p>`)
  },
  60_000,
)

test.each(['plain', 'encrypted'])(
  'what a full disk does not take in a %s vault reaches the other device, and stands there once when there is room',
  async kind => {
    const { laptop, phone } = await start('<p>one</p>', kind === 'encrypted')
    const basedOn = await textOf(laptop)
    const type = (text: string) => laptop.save('documents', { id: 'list', basedOn, content: `<p>${text}</p>` })
    const makeRoom = laptop.fillDisk()
    for (const text of ['one two', 'one two three']) {
      await type(text)
      await expect.poll(() => textOf(phone), patiently).toBe(`<p>${text}</p>`)
    }
    expect(await textOf(laptop)).toBe(basedOn)
    await edit(phone, text => `${text}<p>four</p>`)
    makeRoom()
    await type('one two three and more')
    expect(await agreedText()).toBe('<p>one two three and more</p><p>four</p>')
  },
  60_000,
)

test('a word that is typed on while nobody answers stands there once', async () => {
  const { laptop, phone } = await start('<p>Ada:</p><p>Bob:</p>')
  const isSaved = vi.fn()
  phone.line.fault = ({ method, path }) => {
    if (method === 'GET' || !path.includes('/documents')) return undefined
    isSaved()
    return { status: 503, afterwards: true }
  }
  await edit(phone, text => text.replace('Bob:', 'Bob: hel'))
  await expect.poll(() => isSaved.mock.calls.length, patiently).toBeGreaterThan(0)
  phone.line.cut()
  await edit(phone, text => text.replace('hel', 'hello'))
  await expect.poll(() => textOf(laptop), patiently).toContain('hel')
  await edit(laptop, text => text.replace('Ada:', 'Ada: hi'))
  await laptop.synced()
  phone.line.fault = () => undefined
  phone.line.mend()
  expect(await agreedText()).toBe('<p>Ada: hi</p><p>Bob: hello</p>')
})

test('a line that is written on stands there once, although its first words reach the cloud only after the next pull', async () => {
  const { phone } = await start('<p>Ada:</p>')
  await phone.synced()
  const send = vi.fn()
  let arrive = () => {}
  phone.line.before = async ({ method, path }) => {
    if (method === 'GET' || !path.includes('/documents')) return
    send()
    if (send.mock.calls.length === 1) return new Promise(resolve => (arrive = resolve))
    arrive()
    await wait(500)
  }
  await edit(phone, text => `${text}<p>one</p>`)
  await expect.poll(() => send.mock.calls.length, patiently).toBe(1)
  phone.line.cut()
  await edit(phone, text => text.replace('one', 'one two'))
  phone.line.mend()
  expect(await agreedText()).toBe('<p>Ada:</p><p>one two</p>')
})
