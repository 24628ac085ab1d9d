/*
 * Runs a real database worker on an IndexedDB in memory and plays all that surrounds it. A request
 * made with ask keeps its resolver under a message id and goes to the worker's listener; the
 * response comes back through postMessage and resolves it. What the worker itself asks for also
 * arrives in postMessage, is recorded, and is answered by the test, another worker, the disk or a
 * default. Messages are cloned on the way, as between real threads, so a later change to an object
 * does not reach the other side.
 */
import 'fake-indexeddb/auto'
import { testLocks } from './webLocks'
import { IDBFactory } from 'fake-indexeddb'
import type { ServiceMessage, WindowPort } from '@/shared/bus'
import type { RuntimeConfig } from '@/shared/config'
import { GenericOperation, ServiceKey } from '@/shared/constants'
import type { SaveOptions, Vault } from '@/shared/records'
import { DatabaseWorker } from '../DatabaseWorker'
import { TestDisk } from './TestDisk'

const config: RuntimeConfig = {
  platform: 'desktop',
  os: 'linux',
  version: '1.0.0',
  env: 'test',
  clientId: 'window',
  sep: '/',
  compatibility: { minimal: '1.0.0' },
  baseUrl: '',
  feBaseUrl: '',
  githubProxyUrl: '',
  trackingUrl: '',
  trackingUrlV2: '',
}

interface Fields {
  id: string
  [field: string]: unknown
}

/** Real workers in place of the usual answers. */
export type OtherWorkers = Partial<
  Record<ServiceKey, { join(window: TestWindow): void; ask(operation: string, payload: unknown): Promise<unknown> }>
>

/** The window around a real database worker. It answers like the services there and in the other workers. */
export class TestWindow implements WindowPort {
  readonly worker: DatabaseWorker
  /** What the worker has sent, as "service operation". */
  readonly sent: { to: string; payload: unknown }[] = []
  /** Answers in place of the usual ones; null leaves a request unanswered. */
  answers: Record<string, (payload: never) => unknown> = {}
  /**
   * Does nothing until the worker registers its own, and again after kill.
   */
  private listener: (event: MessageEvent<ServiceMessage>) => void = () => {}
  /**
   * Entries stay after the answer. A second one with the same id has no effect, since a promise
   * settles only once.
   */
  private readonly pending = new Map<string, (reply: unknown) => void>()

  private constructor(
    readonly disk: TestDisk,
    private readonly others: OtherWorkers,
  ) {
    // The fields above are set by now, so the worker can already register its listener while it is
    // being constructed.
    this.worker = new DatabaseWorker(this)
  }

  /** A new installation, or with a disk the application after a restart. */
  static async open(
    disk?: TestDisk,
    changes: Partial<RuntimeConfig> = {},
    others: OtherWorkers = {},
  ): Promise<TestWindow> {
    // Without a disk, the databases and locks of earlier tests are dropped. With one they are left
    // alone, so the new worker finds what the former one stored.
    if (!disk) globalThis.indexedDB = new IDBFactory()
    if (!disk) testLocks.forget()
    const window = new TestWindow(disk ?? new TestDisk(), others)
    // The other workers join before the first request, so that they are there for whatever the
    // initialization asks of them.
    for (const other of Object.values(others)) other.join(window)
    await window.ask('database initialize', { payload: { config: { ...config, ...changes } } })
    await window.ask('database initialize config database')
    await window.ask('database initialize available vaults')
    return window
  }

  get controller() {
    return this.worker.deviceService!
  }

  /** What dies with a process: nothing more is said or stored. */
  async kill(): Promise<void> {
    // Both directions are cut before anything is closed, so that nothing said while closing is
    // heard. Requests still open are never answered, and RandomUser keeps their old and new values
    // allowed.
    this.listener = () => {}
    this.postMessage = () => {}
    const { vaultDatabases, configDatabase } = this.controller
    // Waits for databases that are still starting, whether or not they succeed.
    await Promise.allSettled(vaultDatabases.list().map(database => database.started))
    for (const database of [...vaultDatabases.list(), configDatabase]) {
      // Opening is disabled once closing has begun and before it is awaited, so that work still
      // under way cannot open the database again.
      const closed = database.close()
      database.open = () => Promise.resolve()
      await closed
    }
    testLocks.forget()
  }

  async createVault(fields: Partial<Vault> = {}): Promise<Vault> {
    // The id is settled first because the default path contains it: 'a' gives '/vaults/a'. Fields
    // that were passed win over the defaults.
    const { id = crypto.randomUUID() } = fields
    const vault: Vault = { id, name: 'Notes', color: '', type: 'local', filepath: `/vaults/${id}`, ...fields }
    await this.save('', 'vaults', vault as unknown as Fields)
    await this.ask('database set active vault', { payload: { id } })
    return vault
  }

  save(vaultId: string, table: string, entity: Fields, meta?: SaveOptions): Promise<Fields> {
    return this.ask('database save', { table, vaultId, payload: { vaultId, entity, meta } }) as Promise<Fields>
  }

  list(vaultId: string, table: string): Promise<Fields[]> {
    return this.ask('database list', { table, vaultId, payload: { vaultId } }) as Promise<Fields[]>
  }

  /**
   * The resolver is stored before the message is delivered, since the answer may come during the
   * delivery. The promise never rejects; without an answer it stays open.
   */
  ask(operation: string, payload?: unknown): Promise<unknown> {
    const messageId = crypto.randomUUID()
    return new Promise(resolve => {
      this.pending.set(messageId, resolve)
      this.deliver({ operation, payload, messageId })
    })
  }

  /** When all that follows the changes so far has been said: nothing was for a while. */
  async quiet(): Promise<void> {
    const { vaultDatabases, configDatabase, idleTime } = this.controller
    await idleTime.come()
    await Promise.all([...vaultDatabases.list(), configDatabase].map(database => database.changeLog.read()))
    // Starting at -1 makes sure of one wait at least. With 4 messages at first and 5 after 150 ms,
    // a second round follows, and it ends if there are still 5.
    for (let said = -1; said !== this.sent.length;) {
      said = this.sent.length
      await new Promise(resolve => setTimeout(resolve, 150))
    }
  }

  sentTo(to: string): unknown[] {
    return this.sent.filter(message => message.to === to).map(message => message.payload)
  }

  /**
   * There is room for one listener; another would replace it.
   */
  addEventListener(_type: 'message', listener: (event: MessageEvent<ServiceMessage>) => void): void {
    this.listener = listener
  }

  postMessage({ service, operation, payload, messageId }: ServiceMessage): void {
    // Responses to ask end here and are not recorded, so they do not count as something said in
    // quiet.
    if (operation === GenericOperation.RESPONSE) {
      this.pending.get(messageId ?? '')?.(structuredClone(payload))
      return
    }
    const to = `${service} ${operation}`
    const copy: unknown = structuredClone(payload)
    this.sent.push({ to, payload: copy })
    void this.reply(to, service!, operation, copy, messageId)
  }

  private async reply(
    to: string,
    service: ServiceKey,
    operation: string,
    payload: unknown,
    messageId?: string,
  ): Promise<void> {
    const answer = this.answers[to] ?? this.usualAnswer(service, operation)
    const result = await answer?.(payload as never)
    // A message without an id expects no response, but its answer function has run by now.
    if (!messageId || !answer) return
    // Results of the other workers are passed on as they are. Those of the services in the window
    // are wrapped in a payload, with null in place of undefined.
    const isWorker = service === ServiceKey.UTILS || service === ServiceKey.CLOUD || service in this.others
    this.deliver({
      operation: GenericOperation.RESPONSE,
      payload: isWorker ? result : { payload: result ?? null },
      messageId,
    })
  }

  /**
   * A real worker comes first, even for the device or the utils. Services without an answer of
   * their own give null.
   */
  private usualAnswer(service: ServiceKey, operation: string): (payload: never) => unknown {
    const other = this.others[service]
    if (other) return payload => other.ask(operation, payload)
    if (service === ServiceKey.DEVICE) return payload => this.disk.answer(operation, payload)
    if (service !== ServiceKey.UTILS) return () => null
    // As much markdown as the tests need.
    return ({ entity }: { entity: { content: string; mdContent?: string }[] }) => {
      if (operation === 'utils renew links') return entity
      if (operation === 'utils import md') {
        return { html: entity.map(({ content }) => `<p>${content}</p>`), images: [] }
      }
      // Drops the tags only: '<p>text 1</p>' becomes 'text 1'.
      return Array.isArray(entity) ? entity.map(({ content }) => content?.replace(/<[^>]+>/g, '')) : null
    }
  }

  /**
   * Calls the listener at once, within the turn of the sender.
   */
  private deliver(message: ServiceMessage): void {
    this.listener({ data: structuredClone(message) } as MessageEvent<ServiceMessage>)
  }
}
