import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { WorkerService, type ServiceMessage } from '@/shared/bus'
import { ServiceKey } from '@/shared/constants'
import { DatabaseWorkerEndpoint } from './database/DatabaseWorkerEndpoint'
import { ServiceRegistry } from './ServiceRegistry'
import { WorkerEndpoint } from './WorkerEndpoint'

/** A service in a thread of its own, as far as the bus can tell: two ends of a channel. */
class EchoService extends WorkerService {
  comms = this.getCommsFunctions()

  constructor(
    key: ServiceKey,
    port: MessagePort,
    private readonly answer: (operation: string, payload: unknown) => unknown,
  ) {
    super(port)
    port.start()
    this.serviceKey = key
  }
  override processMessage(operation: string, payload: unknown) {
    return this.answer(operation, payload)
  }
}

const ports: MessagePort[] = []

function startService(
  registry: ServiceRegistry,
  key: ServiceKey,
  answer: (operation: string, payload: unknown) => unknown = (operation, payload) => ({ key, operation, payload }),
) {
  const { port1, port2 } = new MessageChannel()
  ports.push(port1, port2)
  const Endpoint = key === ServiceKey.DATABASE ? DatabaseWorkerEndpoint : WorkerEndpoint
  const endpoint = new Endpoint(port1, { serviceRegistry: registry })
  const sent = vi.spyOn(port2, 'postMessage')
  const service = new EchoService(key, port2, answer)
  return { endpoint, service, sent, register: () => registry.register(key, endpoint) }
}

let registry: ServiceRegistry
beforeEach(() => {
  registry = new ServiceRegistry()
})
afterEach(() => {
  for (const port of ports.splice(0)) port.close()
})

const throughWindow = (sent: { mock: { calls: unknown[][] } }) =>
  sent.mock.calls.map(([message]) => message as ServiceMessage).filter(message => message.operation === 'search query')

describe('message bus', () => {
  test('two workers reach each other through the window, then directly once both are registered', async () => {
    const database = startService(registry, ServiceKey.DATABASE)
    const search = startService(registry, ServiceKey.SEARCH)
    const ask = (payload: object) =>
      (database.service as WorkerService).invoke(ServiceKey.SEARCH, 'search query', { ...payload })

    search.register()
    expect(await ask({ early: true })).toMatchObject({ key: 'searchService', payload: { early: true } })
    expect(throughWindow(database.sent)).toHaveLength(1)

    database.register()
    await registry.forward(ServiceKey.DATABASE, 'ports have arrived')
    await registry.forward(ServiceKey.SEARCH, 'ports have arrived')
    expect(await ask({ early: false })).toMatchObject({ payload: { early: false } })
    expect(throughWindow(database.sent)).toHaveLength(1)
  })

  test('answers of the window reach the database worker as a record, other workers bare, and missing services as null', async () => {
    const database = startService(registry, ServiceKey.DATABASE)
    const search = startService(registry, ServiceKey.SEARCH)
    registry.register(ServiceKey.STORE, { execute: () => 'value' }, true)

    expect(await database.service.invoke(ServiceKey.STORE, 'getters:auth/loggedIn', null)).toEqual({ payload: 'value' })
    expect(await search.service.invoke(ServiceKey.STORE, 'getters:auth/loggedIn', null)).toBe('value')
    expect(await search.service.invoke(ServiceKey.CLOUD, 'cloud list', {})).toBeNull()
  })

  test('a failed request times out at its caller, is logged where it failed, and its caller is named in both', async () => {
    const logged = vi.spyOn(console, 'error').mockImplementation(() => undefined)
    const database = startService(registry, ServiceKey.DATABASE)
    const search = startService(registry, ServiceKey.SEARCH, () => Promise.reject(new Error('index broken')))
    search.register()
    database.service.invokeTimeout = 50
    const payload = { query: 'x', callerContext: 'pages/find' }

    await expect(database.service.invoke(ServiceKey.SEARCH, 'search query', payload)).rejects.toThrow(
      'database invoke timeout: searchService/search query from pages/find',
    )
    expect(payload).not.toHaveProperty('callerContext')
    expect(logged.mock.calls[0]?.[0]).toContain('"search query"')
    logged.mockRestore()
  })

  test('everyone who waits for a service is released by its registration', async () => {
    const waiting = [registry.waitForService(ServiceKey.SEARCH), registry.waitForService(ServiceKey.SEARCH)]
    startService(registry, ServiceKey.SEARCH).register()
    await expect(Promise.all(waiting)).resolves.toHaveLength(2)
  })
})
