import { request } from 'node:http'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startBackend, type BackendProcess, type TestAccount } from '../tests/harness/startBackend'

vi.setConfig({ testTimeout: 120_000, hookTimeout: 30_000 })

let backend: BackendProcess
let account: TestAccount
beforeAll(async () => {
  backend = await startBackend()
  account = await backend.register()
  await send('POST vaults', { id: 'v' })
})
afterAll(() => backend.remove())

async function send<Data>(route: string, body?: unknown): Promise<Data | null> {
  const [method, path] = route.split(' ') as [string, string]
  const answer = await account.http.request<Data>(method, path.startsWith('/') ? path : `/api/v1/${path}`, { body })
  expect(answer.status, route).toBe(200)
  return answer.data
}

async function create(kind: string, records: object[]): Promise<void> {
  for (let start = 0; start < records.length; start += 200) {
    await send(`POST v/${kind}/batch`, { records: records.slice(start, start + 200), create: true })
  }
}

/** While one process answers, nobody else is. A busy machine may hold up some tries. */
async function expectSoon(work: () => Promise<unknown>): Promise<void> {
  const times: number[] = []
  while (times.length < 4 && !times.some(time => time < 2500)) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  expect(Math.min(...times)).toBeLessThan(2500)
}

const visit = (address: string) => send<{ events: object[]; content: string }>(`GET /api/sharing/documents/${address}`)

test('a page that is one long name is soon written', async () => {
  const content = `<p ${'a'.repeat(150_000)}=>`
  await expectSoon(() => send('POST v/documents', { id: 'name', sharingUuid: 'name', content }))
})

test('a page with very many events is soon read', async () => {
  const ids = Array.from({ length: 60_000 }, (_, index) => `e${index}`)
  const content = ids.map(id => `<inline-event id="${id}"></inline-event>`).join('')
  const shownEvents = ids.map(id => ({ id, summary: id }))
  await create('events', [{ id: 'e7', summary: 'Lunch' }])
  await send('POST v/documents', { id: 'events', sharingUuid: 'events', content, shownEvents })
  await expectSoon(async () => {
    const { events } = (await visit('events'))!
    expect([events.length, events[7]]).toEqual([60_000, { id: 'e7', summary: 'Lunch' }])
  })
})

test('a picture with namesakes in folders that lie in each other is soon found', async () => {
  const folders = Array.from({ length: 5000 }, (_, index) => ({
    ...{ id: `f${index}`, name: `Folder ${index}` },
    parentId: index ? `f${index - 1}` : null,
  }))
  await create('projects', folders)
  for (let index = 0; index < 200; index++) {
    const form = new FormData()
    form.append('image', new Blob(['bytes']))
    const image = { id: `i${index}`, name: 'a', ext: 'png', folderId: `f${4999 - index}` }
    form.append('imageObject', JSON.stringify(image))
    await send('POST v/images/create', form)
  }
  const page = { content: '<p>![](a.png)</p>', projectId: 'f4900' }
  await send('POST v/documents', { id: 'namesakes', sharingUuid: 'namesakes', ...page })
  await expectSoon(async () => expect((await visit('namesakes'))!.content).toContain('id="i99"'))
})

test('a device that names all its own revisions soon gets the others', async () => {
  const ids = Array.from({ length: 20_000 }, (_, index) => ({ id: `t${index}` }))
  await create('tasks', ids)
  const load = (terms: object) =>
    send<{ entries: { id: string; revision: number }[] }[]>('POST v/initialize', [
      { type: 'task', timestamp: 0, ...terms },
    ])
  const first = (await load({}))![0]!.entries[0]!.revision
  const except = Array.from({ length: 500 }, (_, index) => [first + index * 40, first + index * 40 + 38])
  await expectSoon(async () => {
    const { entries } = (await load({ except, limit: 400 }))![0]!
    expect([entries.length, entries[0]!.id, entries[399]!.id]).toEqual([400, 't39', 't15999'])
  })
})

test.each([
  ['in each other', `${'['.repeat(6_000_000)}${']'.repeat(6_000_000)}`],
  ['side by side', `[${'[],'.repeat(4_000_000)}0]`],
])('a body of very many lists %s is soon refused', async (_name, lists) => {
  const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${account.credentials.accessToken}` }
  const body = `{"id":"lists","text":"\\\\","x":${lists}}`
  await expectSoon(async () => {
    const { status } = await fetch(`${backend.url}/api/v1/v/documents`, { method: 'POST', headers, body })
    expect(status).toBe(413)
  })
})

test('what no record may bring, none can grow to', async () => {
  const part = Array<number>(200_000).fill(0)
  await send('POST v/documents', { id: 'growing', part })
  const { status } = await account.http.request('PUT', '/api/v1/v/documents/growing', { body: { another: part } })
  expect(status).toBe(413)
})

test('a batch that changes the largest page again and again soon ends, and its changes are taken one by one', async () => {
  await send('POST v/documents', { id: 'large', content: 'x'.repeat(8_000_000), mdContent: 'x'.repeat(8_000_000) })
  const records = Array.from({ length: 1000 }, (_, index) => ({ id: 'large', order: index }))
  const body = { records, create: false }
  const { status } = await account.http.request('POST', '/api/v1/v/documents/batch', { body })
  expect(status).toBe(413)
  await send('PUT v/documents/large', records[1])
})

test('others are answered between the passwords that somebody tries', async () => {
  let tried = 0
  const challenges = Array.from({ length: 40 }, async (_, index) => {
    const { status } = await backend.http().request('POST', '/api/v1/auth/challenge', {
      body: { email: `${index}@example.org` },
    })
    expect(status).toBe(200)
    tried++
  })
  await send('GET health')
  expect(tried).toBeLessThan(20)
  await Promise.all(challenges)
})

test('bodies that are begun and not ended fill the memory only so far', async () => {
  const begin = () =>
    new Promise<number>(answered => {
      const headers = {
        Authorization: `Bearer ${account.credentials.accessToken}`,
        'Content-Type': 'application/json',
        'Content-Length': 15 * 2 ** 20,
      }
      const sent = request(`${backend.url}/api/v1/v/documents`, { method: 'POST', headers }, ({ statusCode }) =>
        answered(statusCode!),
      )
      sent.on('error', () => answered(-1))
      sent.write('{')
      setTimeout(() => {
        answered(0)
        sent.destroy()
      }, 2000)
    })
  const answers = await Promise.all(Array.from({ length: 19 }, begin))
  expect(answers.sort()).toEqual([...Array<number>(17).fill(0), 503, 503])
  await vi.waitFor(() => send('POST v/documents', { id: 'afterwards' }))
})
