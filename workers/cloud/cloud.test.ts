/*
 * Drives the cloud worker over a message channel against a running backend. A `Device` plays the
 * rest of the program: it puts requests to the worker, answers what the worker asks of the
 * database and the network, and records the events it emits. The tests read that record and the
 * stored user to see what the worker did. They share one backend, so each registers its own
 * account, and the vault id "v" can be used again.
 */
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { WorkerService, type ServiceEvent } from '@/shared/bus'
import type { CloudResponse } from '@/shared/bus/requests/cloud'
import type { RuntimeConfig } from '@/shared/config'
import type { User } from '@/shared/records'
import { startBackend, type BackendProcess, type TestAccount } from '../../tests/harness/startBackend'
import { CloudWorkerService } from './CloudWorkerService'

// A poll gives up after 20 seconds and a call after 25, both below the 30 of a test, so that one
// which hangs can fail with its own message first.
vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 })
const patiently = { timeout: 20_000 }

let backend: BackendProcess
beforeAll(async () => void (backend = await startBackend()))
afterAll(() => backend.remove())

/** The cloud worker of one device, and at the other end of the bus whatever it asks of window and database. */
class Device extends WorkerService {
  override invokeTimeout = 25_000
  readonly events: string[] = []
  /**
   * The single row of the table "users". Tests change it to spoil a token or to sign out, and the
   * worker's saves replace it.
   */
  user: User

  /**
   * The default makes a new channel for each device, whose ends go to the device and its worker.
   * Devices of one account still differ in `clientId`, which the socket sends along with the
   * token.
   */
  constructor(account: TestAccount, { port1, port2 } = new MessageChannel()) {
    super(port1)
    new CloudWorkerService(port2)
    this.user = { id: account.id, credentials: account.credentials }
    const config = { baseUrl: backend.url, clientId: crypto.randomUUID(), platform: 'desktop' } as RuntimeConfig
    this.emit('cloudService', 'cloud intialize', { config })
  }

  ask(operation: string, payload: object = {}): Promise<unknown> {
    return this.invoke('cloudService', `cloud ${operation}`, payload)
  }

  save(entity: string, vaultId: string, record: object): Promise<unknown> {
    return this.ask('save', { entity, payload: { vaultId, entity: record, options: { create: true } } })
  }

  /**
   * The list must hold exactly one user, since `StoredCredentials` takes any other number for
   * signed out. Both "emit" and "database emit" are recorded, so window and database events share
   * one list in order of arrival. Other operations, such as the dispatch to the store, get null
   * and leave no trace.
   */
  override processMessage(operation: string, asked: unknown): unknown {
    if (operation === 'database list') return [this.user]
    if (operation === 'database save') this.user = (asked as { payload: { entity: User } }).payload.entity
    if (operation === 'network:fetch') return { status: 401, headers: {}, body: new Uint8Array() }
    if (operation.endsWith('emit')) this.events.push((asked as ServiceEvent).event)
    return null
  }
}

test('another device hears of a write, once, and the writer does not', async () => {
  const account = await backend.register()
  const [writer, reader] = [new Device(account), new Device(account)]
  // One of them asks twice while it connects, and before the vault is in the cloud.
  const connected = [writer, reader, reader].map(device =>
    device.ask('websockets register namespace', { vaultId: 'v' }),
  )
  // The registrations are awaited only after this save: until the vault exists its namespace is
  // refused, and the socket tries again after 250 ms, 500 ms and so on. Awaiting them first would
  // end in the connection timeout.
  await writer.save('vaults', '', { id: 'v' })
  await Promise.all(connected)

  await writer.save('documents', 'v', { id: 'page' })
  await expect.poll(() => reader.events, patiently).toContain('v-change')
  // This round trip lets events that the worker sent before its answer arrive, so a second
  // "v-change" has a chance to show up in the exact comparison.
  await reader.ask('is online')
  expect(reader.events).toEqual(['protocol:fetch-remote-data:v', 'v-change'])
  expect(writer.events).toEqual(['protocol:fetch-remote-data:v'])
  for (const device of [writer, reader]) await device.ask('websockets disconnect namespace', { vaultId: 'v' })
})

test('an image goes up and comes down as bytes', async () => {
  const device = new Device(await backend.register())
  // 137 and 255 are not valid UTF-8 here, so a detour through text would change them, and the zero
  // would reveal a cut at a null byte.
  const data = Uint8Array.of(137, 80, 0, 255)
  await device.save('vaults', '', { id: 'v' })
  const payload = { vaultId: 'v', entities: [{ id: 'i', ext: 'png', data }], options: { create: true } }
  expect(await device.ask('save batch', { entity: 'images', payload })).toMatchObject([
    { status: 200, data: { remoteUri: '/api/v1/v/images/i' } },
  ])
  expect(await device.ask('retrieve', { entity: 'images', payload: { vaultId: 'v', id: 'i' } })).toEqual(data)
  expect(await device.ask('retrieve', { entity: 'images', payload: { vaultId: 'v', id: 'x' } })).toMatchObject({
    status: 404,
  })
  expect(await device.ask('retrieve', { entity: 'auth', payload: {} })).toEqual({})
})

test('a refused token is renewed and stored; the end of the session is told to the window', async () => {
  const account = await backend.register()
  const device = new Device(account)
  const whoAmI = () =>
    device.ask('retrieve', { entity: 'user', payload: { id: '', vaultId: '' } }) as Promise<CloudResponse>
  // Only the access token is spoilt. Expiry and refresh token stay, so the renewal is set off by
  // the backend's refusal and not by the clock.
  device.user.credentials = { ...account.credentials, accessToken: 'run out' }
  expect((await whoAmI()).data).toMatchObject({ email: account.email })
  expect(device.user.credentials.accessToken).not.toBe('run out')

  // The logout bypasses the device, which keeps its credentials and learns of the end only when
  // its next renewal is refused.
  await backend.auth.logout(account.credentials.refreshToken)
  expect((await whoAmI()).status).toBe(401)
  expect(device.events).toEqual(['auth:expired'])
})

test.each(['jira integration refresh credentials', 'linear get myself'])(
  'who is signed out shows no backend the tokens of other services: %s',
  async operation => {
    const device = new Device(await backend.register())
    const asked = vi.spyOn(globalThis, 'fetch')
    onTestFinished(() => asked.mockRestore())
    const credentials = { accessToken: 'theirs', refreshToken: 'theirs' }
    const renew = () =>
      device.invoke('cloudService', operation, { integration: { id: 'i', vaultId: 'v', data: { credentials } } })
    await renew()
    // This first call shows that the operation does reach `fetch` when signed in. The count is
    // never reset, so still one after signing out means that no further request was made.
    expect(asked).toHaveBeenCalledOnce()
    device.user.credentials = null
    await renew()
    expect(asked).toHaveBeenCalledOnce()
  },
)

test('on a device whose clock runs ahead, a renewed token lasts', async () => {
  const account = await backend.register()
  const device = new Device(account)
  // Bound before the spy is installed; otherwise the mock would call itself without end.
  const now = Date.now.bind(Date)
  // Two hours ahead, the stored token seems to have run out. For example, a renewed one that ends
  // at 13:00 when the backend has 12:00 is stored as ending at 15:00 on a device that shows 14:00.
  // The test needs tokens that live for less than two hours.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + 7_200_000)
  onTestFinished(() => clock.mockRestore())
  await device.ask('list', { entity: 'vaults', payload: {} })
  const renewed = device.user.credentials?.accessToken
  expect(renewed).not.toBe(account.credentials.accessToken)
  await device.ask('list', { entity: 'vaults', payload: {} })
  expect(device.user.credentials?.accessToken).toBe(renewed)
})

test('a backend that goes away is reported, and found again with what it had accepted', async () => {
  const device = new Device(await backend.register())
  await device.ask('websockets intialize')
  await device.save('vaults', '', { id: 'v' })

  await backend.kill()
  expect(await device.ask('is online')).toBe(false)
  expect(await device.ask('initial load', { payload: { vaultId: 'v', requestedEntities: [] } })).toMatchObject({
    status: -1,
    data: [],
  })
  await expect.poll(() => device.events.at(-1), patiently).toBe('network:websockets:offline')

  await backend.start()
  // The connect handler of the configuration namespace emits these three in this order. The device
  // keeps the address from its construction, so the backend has to return at the same one.
  await expect
    .poll(() => device.events.slice(-3), patiently)
    .toEqual(['network:online', 'network:websockets:online', 'protocol:fetch-remote-data:velnor-config'])
  expect(await device.ask('list', { entity: 'vaults', payload: {} })).toMatchObject({ data: [{ id: 'v' }] })
  await device.ask('websockets disconnect namespace')
})
