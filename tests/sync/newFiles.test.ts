import { writeFileSync } from 'node:fs'
import * as path from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { startBackend, type BackendProcess, type TestAccount } from '../harness/startBackend'
import { Device, hastenRetries, patiently } from './Device'

let backend: BackendProcess
let account: TestAccount
const devices: Device[] = []

beforeAll(async () => {
  // The dying complain that their database is closed.
  for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  backend = await startBackend()
  hastenRetries()
})
afterEach(() => Promise.all(devices.splice(0).map(device => device.remove())))
afterAll(() => backend.remove())

async function join(kind: string, hasFolder: boolean): Promise<Device> {
  if (devices.length === 0) account = await backend.register()
  const device = await Device.join(backend, account, { hasFolder })
  devices.push(device)
  if (kind === 'encrypted' && devices.length === 1) await device.enableEncryption()
  await device.synced()
  return device
}

/** What each device has, and the folder of the first. */
async function expectAll(pages: { title: string; content: string }[], files: Record<string, string>): Promise<void> {
  await vi.waitFor(async () => {
    for (const device of devices) {
      const stored = await device.list('documents')
      expect(stored.map(({ title, content }) => ({ title, content })).sort(byContent)).toEqual(pages)
    }
    expect(devices[0]!.files()).toEqual(files)
  }, patiently)
}

const byContent = (a: { content: unknown }, b: { content: unknown }) =>
  String(a.content).localeCompare(String(b.content))

const own = { id: 'own', title: 'Plan', content: '<p>First the garden</p>', projectId: null }
const ways = [
  {
    way: 'renamed',
    operation: 'entity:update',
    change: (laptop: Device) => laptop.save('documents', { id: 'own', title: 'Trip' }),
    left: ['Trip'],
  },
  {
    way: 'deleted',
    operation: 'entity:delete',
    change: (laptop: Device) => laptop.delete('documents', 'own'),
    left: [],
  },
]

test.each(ways.flatMap(way => ['plain', 'encrypted'].map(kind => ({ ...way, kind }))))(
  'a new file where a page was that was $way right before a kill is another page, in a vault that is $kind',
  async ({ operation, change, left, kind }) => {
    const laptop = await join(kind, true)
    await laptop.save('documents', own)
    await vi.waitFor(() => expect(laptop.files()).toEqual({ 'Plan.md': 'First the garden\n' }), patiently)
    const isDone = new Promise<void>(resolve => {
      laptop.window.answers[`deviceService ${operation}`] = async (asked: never) => {
        await laptop.window.disk.answer(operation, asked)
        resolve()
        await new Promise(() => {})
      }
    })
    void change(laptop)
    await isDone
    await laptop.kill()
    writeFileSync(path.join(laptop.folder, 'Plan.md'), 'Call Ann')
    await laptop.start()
    const pages = left.map(title => ({ title, content: own.content }))
    const files = Object.fromEntries(left.map(title => [`${title}.md`, 'First the garden\n']))
    await expectAll([{ title: 'Plan', content: '<p>Call Ann</p>' }, ...pages], { 'Plan.md': 'Call Ann', ...files })
  },
)

test.each(['plain', 'encrypted'])(
  'a page from the cloud that comes to the path of a new file replaces no word, in a vault that is %s',
  async kind => {
    const laptop = await join(kind, true)
    const phone = await join(kind, false)
    const { Documents } = laptop.window.controller
    const saveBulk = Documents.saveBulk.bind(Documents)
    vi.spyOn(Documents, 'saveBulk').mockImplementationOnce(async (...given) => {
      await phone.save('documents', own)
      await vi.waitFor(async () => expect(await laptop.get('documents', 'own')).toBeDefined(), patiently)
      return saveBulk(...given)
    })
    await laptop.writeFile('Plan.md', 'Call Ann')
    await expectAll(
      [
        { title: 'Plan', content: '<p>Call Ann</p>' },
        { title: 'Plan', content: '<p>First the garden</p>' },
      ],
      { 'Plan.md': 'First the garden\n', 'Plan 1.md': 'Call Ann\n' },
    )
  },
)

test('what is typed while a vault gets its folder back stays, also when another device writes in the same page', async () => {
  const laptop = await join('encrypted', true)
  const phone = await join('encrypted', false)
  await laptop.save('documents', own)
  const add = (device: Device, line: string) =>
    device.save('documents', { id: 'own', basedOn: own.content, content: own.content + line })
  await vi.waitFor(() => expect(laptop.files()).toEqual({ 'Plan.md': 'First the garden\n' }), patiently)
  await vi.waitFor(async () => expect(await phone.get('documents', 'own')).toBeDefined(), patiently)
  await laptop.giveUpFolder()
  const { answers, disk } = laptop.window
  const before = (operation: string, work: () => Promise<unknown>) => {
    answers[`deviceService ${operation}`] = async (asked: never) => {
      delete answers[`deviceService ${operation}`]
      await work()
      return disk.answer(operation, asked)
    }
  }
  before('vault:exists', async () => {
    await add(laptop, '<p>Call Ann</p>')
    await laptop.synced()
  })
  before('project:listRecursive', async () => {
    await add(phone, '<p>Buy seeds</p>')
    const read = async () => (await laptop.get('documents', 'own'))!['content']
    await vi.waitFor(async () => expect(await read()).toContain('seeds'), patiently)
  })
  await laptop.useFolder()
  await vi.waitFor(() => expect(laptop.files()['Plan.md']).toContain('seeds'), patiently)
  expect((await laptop.get('documents', 'own'))!['content']).toContain('Ann')
})
