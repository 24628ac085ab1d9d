import { readdir, readFile } from 'node:fs/promises'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import Database from 'libsql'
import { io } from 'socket.io-client'
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { CloudRecord, LoadedEntity } from '@/shared/bus/requests/cloud'
import type { Image } from '@/shared/records'
import { createSrpVerifier } from '@/shared/srp'
import { startBackend, type BackendProcess, type TestAccount } from '../tests/harness/startBackend'

vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 })

let backend: BackendProcess
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.remove())

function ask<Data = CloudRecord>({ http }: Pick<TestAccount, 'http'>, route: string, body?: unknown) {
  const [method, path] = route.split(' ') as [string, string]
  return http.request<Data>(method, path.startsWith('/') ? path : `/api/v1/${path}`, { body })
}
const stranger = () => ({ http: backend.http() })

async function withVault(): Promise<TestAccount> {
  const account = await backend.register()
  await ask(account, 'POST vaults', { id: 'v' })
  return account
}

/** In a comment it tells who took it. */
const photo = Buffer.from('\xff\xd8\xff\xfe\0\x05Ann\xff\xd9', 'latin1')

function imageForm(id: string, place: Partial<Image> = {}, bytes: BlobPart = '"bytes"'): FormData {
  const form = new FormData()
  form.append('image', new Blob([bytes]))
  form.append('imageObject', JSON.stringify({ id, name: id, ext: 'png', ...place }))
  return form
}

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener)
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

/** The address at which a provider tells whose sign-in it was. */
function vouchFor(email: string): Promise<string> {
  const claims = Buffer.from(JSON.stringify({ email, email_verified: true })).toString('base64url')
  return serve((_request, response) => response.end(JSON.stringify({ access_token: 'a', id_token: `.${claims}.` })))
}

describe('accounts', () => {
  test('only the right password logs in, and neither it nor a token is kept', async () => {
    const { email, password, credentials } = await backend.register()
    expect((await backend.auth.login(email.toUpperCase(), password)).status).toBe(200)
    expect((await backend.auth.login(email, 'another password')).status).toBe(401)
    expect((await backend.auth.login('nobody@example.org', password)).status).toBe(401)
    expect((await backend.auth.register(email, password)).data).toEqual({ error: 'user exists' })

    const files = (await readdir(backend.data)).filter(name => name.includes('sqlite'))
    const stored = (await Promise.all(files.map(name => readFile(join(backend.data, name), 'latin1')))).join()
    expect(stored).toContain(email)
    for (const secret of [password, credentials.accessToken, credentials.refreshToken])
      expect(stored).not.toContain(secret)
  })

  test('guessing is stopped, but nobody who only asks or guesses elsewhere keeps the owner out', async () => {
    const own = await startBackend({ VELNOR_TRUSTED_PROXIES: '127.0.0.1' })
    onTestFinished(() => own.remove())
    const { email, password, credentials } = await own.register()
    const post = async (ip: string, route: string, body: object) => {
      const headers = { 'Content-Type': 'application/json', 'X-Forwarded-For': ip }
      const address = `${own.url}/api/v1/auth/${route}`
      const answer = await fetch(address, { method: 'POST', headers, body: JSON.stringify(body) })
      return { status: answer.status, data: (await answer.json()) as { id: string } }
    }
    const guess = async (ip: string) => {
      const { status, data } = await post(ip, 'challenge', { email })
      if (status !== 200) return status
      return (await post(ip, 'login', { id: data.id, clientKey: 'a'.repeat(1024), proof: 'a' })).status
    }

    for (let attempt = 0; attempt < 20; attempt++) await post('10.0.0.1', 'challenge', { email })
    for (let attempt = 0; attempt < 10; attempt++) expect(await guess('10.0.0.1')).toBe(401)
    expect(await guess('10.0.0.1')).toBe(429)
    expect((await own.auth.login(email, password)).status).toBe(200)

    for (let others = 0; others < 200; others++) await post('127.0.0.1', 'reset', { email: `${others}@example.org` })
    expect((await own.auth.login(email, password)).status).toBe(200)

    for (let caller = 2; caller < 11; caller++) {
      for (let attempt = 0; attempt < 10; attempt++) await guess(`10.0.0.${caller}`)
    }
    expect(await guess('10.0.0.99')).toBe(429)
    expect((await own.auth.login(email, password)).status).toBe(200)
    await post('10.0.0.99', 'refresh', { refreshToken: credentials.refreshToken })
    expect(await guess('10.0.0.99')).toBe(401)

    const ask = async (ip: string) => (await post(ip, 'reset', { email: 'somebody@example.org' })).status
    for (const ip of ['::1:0:0:0:1', '::1:a:b:c:d', ':0:0:1::2', ':0:0:1::3', '::1:1:1:1:1'])
      expect(await ask(`2001${ip}`)).toBe(200)
    expect([await ask('2001::1:0:0:0:7'), await ask('2001::7')], 'a network is one caller').toEqual([429, 200])
    for (let last = 1; last < 8; last++) expect(await ask(`::ffff:10.1.0.${last}`)).toBe(200)
  })

  test('asking for mails does not keep the owner from getting one', async () => {
    const { email } = await backend.register()
    for (let attempt = 0; attempt < 5; attempt++) await backend.auth.resetPassword(email)
    expect((await backend.auth.resetPassword(email)).status).toBe(429)
    expect(new URL(await backend.mailedLink()).searchParams.get('email')).toBe(email)
  })

  test('a reset link sets the password once, opens nothing else and ends all sessions', async () => {
    const account = await withVault()
    const { id, email } = account
    const newPassword = { id, ...(await createSrpVerifier(email, 'the new password')) }
    expect((await ask(account, `PUT user/${id}`, newPassword)).status).toBe(403)

    await backend.auth.resetPassword(email)
    const link = { http: backend.http(new URL(await backend.mailedLink()).searchParams.get('token')) }
    expect((await ask(link, 'GET vaults')).status).toBe(401)
    expect((await ask(link, `PUT user/${id}`, newPassword)).status).toBe(200)
    expect((await ask(link, `PUT user/${id}`, newPassword)).status).toBe(401)
    expect((await ask(account, 'GET vaults')).status).toBe(401)
    expect((await backend.auth.login(email, account.password)).status).toBe(401)
    expect((await backend.auth.login(email, 'the new password')).status).toBe(200)
  })

  test('a deleted account takes everything with it', async () => {
    const account = await withVault()
    await ask(account, 'POST v/documents', { id: 'page', sharingUuid: 'of-the-deleted' })
    await ask(account, `DELETE user/${account.id}`)
    expect((await ask(account, 'GET vaults')).status).toBe(401)
    const newcomer = await withVault()
    await ask(newcomer, 'POST v/documents', { id: 'page', sharingUuid: 'of-the-deleted' })
    expect((await ask(stranger(), 'GET /api/sharing/documents/of-the-deleted')).status).toBe(404)
    expect((await ask(newcomer, 'GET v/documents/page')).data).toMatchObject({ sharingUuid: null })
    expect((await ask(await backend.register(account.email), 'GET vaults')).data).toEqual([])
  })

  test("a provider's word gives the account to the owner of the address, once for each start", async () => {
    const provider = await vouchFor('Ann@example.org')
    const own = await startBackend({
      VELNOR_GOOGLE_CLIENT_ID: 'id',
      VELNOR_GOOGLE_CLIENT_SECRET: 'secret',
      VELNOR_GOOGLE_TOKEN_URL: provider,
    })
    onTestFinished(() => own.remove())
    const follow = async (path: string) => {
      const { headers } = await fetch(`${own.url}/api/v1/auth/google/${path}`, { redirect: 'manual' })
      return new URL(headers.get('location') ?? own.url).searchParams
    }
    const squatter = await own.register('ann@example.org')
    expect([await backend.auth.providers(), await own.auth.providers()]).toEqual([[], ['google']])

    const state = (await follow('start?ticket=mine&platform=web')).get('state')
    const result = await follow(`callback?code=c&state=${state}`)
    expect(result.get('ticket')).toBe('mine')
    const arrive = () => own.auth.refresh(result.get('refresh_token')!)
    const { data: session } = await arrive()
    expect((await ask({ http: own.http(session!.accessToken) }, 'GET user/me')).data?.id).toBe(squatter.id)
    expect((await arrive()).status, 'a second time').toBe(401)
    expect((await own.auth.login(squatter.email, squatter.password)).status).toBe(401)
    expect((await follow(`callback?code=c&state=${state}`)).size).toBe(0)
  })

  test('who signs in with Apple comes back with a form, and no other form is read', async () => {
    const own = await startBackend({
      VELNOR_APPLE_CLIENT_ID: 'id',
      VELNOR_APPLE_CLIENT_SECRET: 'secret',
      VELNOR_APPLE_TOKEN_URL: await vouchFor('ann@example.org'),
    })
    onTestFinished(() => own.remove())
    const open = (path: string, form?: Record<string, string>) =>
      fetch(`${own.url}/api/v1/auth/${path}`, {
        ...(form && { method: 'POST', body: new URLSearchParams(form) }),
        redirect: 'manual',
      })
    const begun = await open('apple/start?ticket=mine&platform=web')
    const state = new URL(begun.headers.get('location')!).searchParams.get('state')!
    expect((await open('login', { state })).status).toBe(415)
    expect((await open('apple/callback', { state, code: 'c'.repeat(8192) })).status).toBe(413)
    const back = await open('apple/callback', { state, code: 'c' })
    expect(back.headers.get('location')).toMatch(/ticket=mine&refresh_token=./)
  })
})

describe('records', () => {
  test('changes are listed by their arrival, in slices, and deletions apart', async () => {
    const account = await withVault()
    await ask(account, 'POST v/documents', { id: 'old' })
    await new Promise(resolve => setTimeout(resolve, 2))
    const { date } = await ask(account, 'GET health')
    const records = ['a', 'b', 'c', 'gone'].map(id => ({ id, title: id, updatedAt: '2001-01-01' }))
    await ask(account, 'POST v/documents/batch', { records, create: true })
    await ask(account, 'PUT v/documents/a', { icon: 'x' })
    await ask(account, 'DELETE v/documents/gone')
    await ask(account, 'PUT v/documents/gone', { title: 'too late' })

    const load = async (route: string, slice: object) =>
      (await ask<LoadedEntity[]>(account, `POST v/${route}`, [{ type: 'document', timestamp: date, ...slice }]))
        .data![0]!
    const first = await load('initialize', { limit: 2 })
    const rest = await load('initialize', { limit: 2, after: first.next })
    expect([...first.entries, ...rest.entries]).toMatchObject([{ id: 'b' }, { id: 'c' }, { title: 'a', icon: 'x' }])
    expect(rest.next).toBeUndefined()
    expect((await load('initialize/deletechanges', {})).entries).toMatchObject([{ id: 'gone' }])
  })

  test('a batch with a change that was overtaken leaves no trace', async () => {
    const account = await withVault()
    const { revision } = (await ask(account, 'POST v/documents', { id: 'a' })).data!
    await ask(account, 'PUT v/documents/a', { title: 'theirs', baseRevision: revision })
    const records = [
      { id: 'b', baseRevision: null },
      { id: 'a', title: 'ours', baseRevision: revision },
    ]
    expect((await ask(account, 'POST v/documents/batch', { records, create: true })).status).toBe(409)
    expect((await ask(account, `DELETE v/documents/a?baseRevision=${revision}`)).status).toBe(409)
    expect((await ask(account, 'GET v/documents')).data).toMatchObject([{ id: 'a', title: 'theirs' }])
  })

  test.each([
    ['POST v/documents', { title: 'no id' }, 400],
    ['POST v/documents/batch', { records: 'none', create: true }, 400],
    ['POST v/initialize', [{ type: 'secrets', timestamp: 1 }], 400],
    ['POST v/initialize', Array(2).fill({ type: 'document', timestamp: 1 }), 400],
    ['POST v/images/create', { id: 'no form' }, 400],
    ['PUT v/documents/never-sent', {}, 404],
    ['POST auth/register', { email: 'x'.repeat(300_000) }, 413],
    ['GET /api/integrations/ics/proxy?url=file:///etc/passwd', undefined, 400],
    ['GET /api/integrations/ics/proxy?url=http://localhost/', undefined, 403],
    ['GET /api/integrations/ics/proxy?url=http://[::ffff:a9fe:a9fe]/', undefined, 403],
  ])('%s is refused with a reason', async (route, body, status) => {
    expect(await ask(await withVault(), route, body)).toMatchObject({
      status,
      data: { error: expect.any(String) as string },
    })
  })

  test('a body that is nested too deep is refused', async () => {
    const { credentials } = await withVault()
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${credentials.accessToken}` }
    const body = `{"id":"a","b":${'['.repeat(100_000)}${']'.repeat(100_000)}}`
    expect((await fetch(`${backend.url}/api/v1/v/documents`, { method: 'POST', headers, body })).status).toBe(400)
  })

  test('a second account gets nothing of the first, by any route or namespace', async () => {
    const [owner, other] = [await withVault(), await backend.register()]
    await ask(owner, 'POST v/documents', { id: 'x' })
    await ask(owner, 'POST v/images/create', imageForm('x'))
    await ask(owner, 'POST app-settings', { id: 'x' })
    const routes = [
      ...[
        'GET v/documents',
        'GET v/documents/x',
        'GET v/documents/deletechanges',
        'PUT v/documents/x',
        'DELETE v/documents/x',
      ],
      ...['POST v/documents', 'POST v/documents/batch', 'POST v/initialize', 'POST v/initialize/deletechanges'],
      ...['GET v/images/x', 'POST v/images/create', 'GET vaults/v', 'PUT vaults/v', 'GET app-settings/x'],
      ...[`PUT user/${owner.id}`, `DELETE user/${owner.id}`],
    ]
    for (const route of routes) {
      const body = route.startsWith('P') ? { id: owner.id } : undefined
      expect((await ask(stranger(), route, body)).status, route).toBe(401)
      expect([403, 404], route).toContain((await ask(other, route, body)).status)
    }

    const refusal = (namespace: string, token: string | null) =>
      new Promise(resolve => {
        const socket = io(backend.url + namespace, { auth: { token }, forceNew: true, transports: ['websocket'] })
        onTestFinished(() => void socket.close())
        socket.on('connect', () => resolve(null)).on('connect_error', ({ message }) => resolve(message))
      })
    expect(await refusal('/velnor-config', null)).toBe('unauthorized')
    expect(await refusal('/vault-v', other.credentials.accessToken)).toBe('unknown vault')
    expect(await refusal('/vault-v', owner.credentials.accessToken)).toBeNull()

    // Another account can have a vault with the same id.
    await ask(other, 'POST vaults', { id: 'v' })
    expect((await ask(other, 'GET v/documents')).data).toEqual([])
    expect((await ask(other, 'GET v/images/x')).status).toBe(404)
    await ask(other, 'DELETE vaults/v')
    expect((await ask(owner, 'GET v/documents')).data).toHaveLength(1)
  })
})

test('a deleted vault is gone at once, and its pictures soon, also if the backend ends in between', async () => {
  const own = await startBackend()
  onTestFinished(() => own.remove())
  const account = await own.register()
  const database = new Database(join(own.data, 'velnor.sqlite'), { timeout: 5000 })
  onTestFinished(() => void database.close())
  const count = () => (database.prepare('SELECT count(*) AS count FROM imageBytes').get() as { count: number }).count
  const expectSoon = (left: number) => vi.waitFor(() => expect(count()).toBe(left), 10_000)
  await ask(account, 'POST vaults', { id: 'v' })
  const forms = Array.from({ length: 15 }, (_, index) => imageForm(`${index}`, {}, new Uint8Array(1_000_000)))
  await Promise.all(forms.map(form => ask(account, 'POST v/images/create', form)))

  await ask(account, 'DELETE vaults/v')
  await own.kill()
  expect(count()).toBeGreaterThan(0)
  await own.start()
  await ask(account, 'POST vaults', { id: 'v' })
  expect((await ask(account, 'GET v/images/14')).status).toBe(404)
  await ask(account, 'POST v/images/create', imageForm('14'))
  await expectSoon(1)
  expect((await ask(account, 'GET v/images/14')).data).toBe('bytes')

  await ask(account, `DELETE user/${account.id}`)
  await expectSoon(0)
})

test('a browser may keep the pictures of its account, and no others', async () => {
  const owner = await withVault()
  await ask(owner, 'POST v/documents', { id: 'page', sharingUuid: 'kept', content: '<image-component id="x">' })
  await ask(owner, 'POST v/images/create', imageForm('x', { dataStamp: 'now' }, photo))
  const askAs = async (site: string, path: string) => {
    const headers = { Authorization: `Bearer ${owner.credentials.accessToken}`, 'Sec-Fetch-Site': site }
    const answer = await fetch(`${backend.url}/api/${path}`, { headers })
    return [answer.status, ...['cache-control', 'access-control-allow-origin'].map(name => answer.headers.get(name))]
  }
  const image = 'v1/v/images/x'
  // Another origin could read without a token what the browser keeps.
  expect(await askAs('same-origin', `${image}?dataStamp=now`)).toEqual([
    ...[200, 'private, max-age=31536000, immutable', null],
  ])
  // Bytes without a name may change, and the desktop's window cannot have them forgotten.
  expect(await askAs('same-origin', image)).toEqual([200, 'no-store', '*'])
  expect(await askAs('same-origin', `${image}?dataStamp=before`)).toEqual([404, 'no-store', '*'])
  expect(await askAs('cross-site', `${image}?dataStamp=now`)).toEqual([200, 'no-store', '*'])
  // What is published may be withdrawn, so browsers ask each time.
  expect(await askAs('same-origin', 'images/sharing/kept/x?dataStamp=now')).toEqual([200, 'private, no-cache', '*'])
})

test('a published page shows what it holds and no more, until it is withdrawn', async () => {
  const [owner, thief] = [await withVault(), await withVault()]
  const records = [
    {
      id: 'page',
      sharingUuid: 's',
      projectId: 'f',
      content: [
        '<p><inline-document-link id="private" title="Salaries" oc="#Ann|her pay"></inline-document-link>',
        '<inline-document-link id="open" title="Old" oc="#part|in the open"></inline-document-link>',
        '<a href="../Salaries.md">a</a> <a href="../Open.md#part">b</a> <a href="Open.md">c</a> ',
        '![](../art/in%20line.png) ![gone](Ann.png)</p>',
        '<p><inline-event id="lunch"></inline-event><inline-event id="cancelled" name="Dismissal" day="2024-01-05"></inline-event></p>',
        '<image-component id="shown" src="file:///home/ann/a.png"></image-component>',
      ].join(''),
    },
    { id: 'private', title: 'Salaries' },
    { id: 'open', sharingUuid: 's2', title: 'Open', content: 'unasked' },
  ]
  await ask(owner, 'POST v/documents/batch', { records, create: true })
  await ask(owner, 'POST v/projects', { id: 'f', sharingUuid: 'sf' })
  await ask(owner, 'POST v/projects', { id: 'art', name: 'art' })
  await ask(owner, 'POST v/events', { id: 'lunch', summary: 'Lunch', description: 'with Bo', attendees: ['bo'] })
  for (const id of ['shown', 'other']) await ask(owner, 'POST v/images/create', imageForm(id, {}, photo))
  const ofPrivate = { entityId: 'private', folderId: 'art' }
  await ask(owner, 'POST v/images/create', imageForm('named', { name: 'in line.png', ...ofPrivate }, photo))
  await ask(owner, 'POST v/images/create', imageForm('Ann', ofPrivate))
  await ask(thief, 'POST v/documents', { id: 'page', sharingUuid: 's', content: 'forged' })

  const see = (path: string) => ask(stranger(), `GET /api/${path}`)
  expect((await see('sharing/documents/s')).data).toEqual({
    id: 'page',
    sharingUuid: 's',
    content: [
      '<p><inline-document-link></inline-document-link><inline-document-link id="open" oc="|in the open"></inline-document-link>',
      `<a>a</a> <a href="${backend.url}/d/s2">b</a> <a>c</a> `,
      '<span class="text-picture"><image-component alt="" id="named"></image-component></span> ',
      '<span class="text-picture"><image-component alt="gone"></image-component></span></p>',
      '<p><inline-event id="lunch"></inline-event><inline-event></inline-event></p>',
      '<image-component id="shown"></image-component>',
    ].join(''),
    documents: [{ id: 'open', title: 'Open', sharingUuid: 's2' }],
    events: [{ id: 'lunch', summary: 'Lunch' }],
  })
  expect((await see('sharing/projects/sf')).data).toEqual({
    id: 'f',
    sharingUuid: 'sf',
    folders: [],
    documents: [{ id: 'page', sharingUuid: 's' }],
  })
  const read = async () => {
    const answer = await fetch(`${backend.url}/d/s`)
    return { status: answer.status, text: await answer.text() }
  }
  expect(await read()).toEqual({ status: 200, text: expect.stringContaining('Private document') as string })
  expect((await read()).text).not.toMatch(/Salaries|her pay|Dismissal|with Bo|unasked|Ann/)
  const fetchImage = (path: string, headers = {}) =>
    fetch(`${backend.url}/api/${path}`, {
      headers: { Authorization: `Bearer ${owner.credentials.accessToken}`, ...headers },
    })
  const answers = ['shown', 'named', 'other', 'Ann'].map(
    async id => (await fetchImage(`images/sharing/s/${id}`)).status,
  )
  expect(await Promise.all(answers)).toEqual([200, 200, 404, 404])
  // What a camera wrote into the file is for its owner alone.
  const sizes = ['v1/v/images/shown', 'images/sharing/s/shown'].map(async path => {
    return (await (await fetchImage(path)).arrayBuffer()).byteLength
  })
  expect(await Promise.all(sizes)).toEqual([photo.length, 4])
  // A browser that has the picture is told that it may go on showing it.
  const kept = { 'If-None-Match': (await fetchImage('images/sharing/s/shown')).headers.get('etag')! }
  expect((await fetchImage('images/sharing/s/shown', kept)).status).toBe(304)

  await ask(owner, 'PUT v/documents/page', { sharingUuid: null })
  expect([
    (await see('sharing/documents/s')).status,
    (await fetchImage('images/sharing/s/shown', kept)).status,
  ]).toEqual([404, 404])
  expect(await read()).toEqual({ status: 404, text: expect.stringContaining('Nothing is published here') as string })
})

test('the feed proxy follows redirects where private addresses are allowed', async () => {
  const feed = await serve(({ url }, response) =>
    url === '/old' ? response.writeHead(302, { location: '/new' }).end() : response.end('BEGIN:VCALENDAR'),
  )
  const own = await startBackend({ VELNOR_ALLOW_PRIVATE_ADDRESSES: 'true' })
  onTestFinished(() => own.remove())
  const { http } = await own.register()
  const query = { url: `${feed.replace('127.0.0.1', 'localhost')}/old` }
  expect((await http.request('GET', '/api/integrations/ics/proxy', { query, read: 'text' })).data).toBe(
    'BEGIN:VCALENDAR',
  )
})

test('a film in an issue comes through the proxy in parts, however large it is', async () => {
  const film = Buffer.alloc(40 * 1024 * 1024, 'film')
  const seen: (string | undefined)[] = []
  const jira = await serve(({ url = '', headers }, response) => {
    seen.push(headers.authorization)
    if (url.startsWith('/ex/')) {
      const elsewhere = `http://localhost:${new URL(jira).port}/film`
      return response.writeHead(303, { location: elsewhere }).end()
    }
    const start = Number(/\d+/.exec(headers.range ?? ''))
    response.writeHead(206, { 'content-range': `bytes ${start}-${film.length - 1}/${film.length}` })
    return response.end(film.subarray(start))
  })
  const own = await startBackend({ VELNOR_ALLOW_PRIVATE_ADDRESSES: 'true', VELNOR_JIRA_API_URL: jira })
  onTestFinished(() => own.remove())
  const { credentials } = await own.register()
  const query = `token=${credentials.accessToken}&accessToken=theirs`
  const address = `${own.url}/proxy/jira/ex/jira/site/rest/api/3/attachment/content/7?${query}`
  const sizes = ['bytes=0-', `bytes=${film.length - 9}-`].map(async Range => {
    const answer = await fetch(address, { headers: { Range } })
    return [answer.status, (await answer.arrayBuffer()).byteLength]
  })
  expect(await Promise.all(sizes)).toEqual([
    [206, film.length],
    [206, 9],
  ])
  expect(seen.filter(Boolean)).toEqual(['Bearer theirs', 'Bearer theirs'])
})
