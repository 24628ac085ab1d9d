import { SyncStatusCode } from '@/shared/constants'
import type { IncomingMessage } from '../../layer/changeLog/NodeMessages'
import type { SyncNode } from '../../layer/changeLog/SyncNode'
import type { Database } from '../../layer/Database'
import { DatabaseClosedError, reportUnlessClosed } from '../../layer/errors'
import { SYNC_NODES } from '../../layer/schema'
import type { ISyncProtocol } from './ISyncProtocol'
import { SyncConnection } from './SyncConnection'

export const NODE_IS_MISSING = 'Precondition failed: local sync node is missing. Make sure Ledra.Observable is active!'

type StatusListener = (status: SyncStatusCode, url: string) => void

interface NodeRequest {
  url: string
  newStatus: SyncStatusCode
}

/** Connects a database to endpoints. Of all its open instances only the one that leads does; the others ask it to. */
export class SyncEngine {
  private readonly connections = new Map<string, SyncConnection>()
  private readonly statusListeners = new Set<StatusListener>()

  /** The protocols go by the addresses of their endpoints. */
  constructor(
    private readonly database: Database,
    private readonly protocols: ReadonlyMap<string, ISyncProtocol>,
  ) {
    database.on('opened', () => {
      if (database.changeLog.leads) this.reconnect(() => {})
    })
    database.on('takeover', () =>
      this.reconnect((url, error) => console.warn(`Ledra.Syncable: Could not connect to ${url}. `, error)),
    )
    database.on('closing', () => {
      for (const connection of [...this.connections.values()]) void connection.end()
    })
    database.on('message', message => this.answer(message))
  }

  /** Joins a connection that runs. Settles with the first sync call, even when that is going to be tried again. */
  async connect(url: string): Promise<void> {
    if (!this.protocols.has(url)) throw new Error(`Database ${this.database.name} has no protocol for ${url}`)
    if (!this.database.isOpen) await this.open()
    if (!this.database.changeLog.localNode) throw new Error(NODE_IS_MISSING)
    if (!this.database.changeLog.leads) {
      console.debug('We are not master node', this.database.changeLog.localNode.id)
      // A connection that runs already may not change its status for hours, so it is told once here.
      return this.askLeader('connect', { url }).finally(async () => this.raise(await this.getStatus(url), url))
    }
    return (this.connections.get(url) ?? this.start(url)).connectPromise
  }

  /** The address stays disconnected until somebody connects it. */
  async disconnect(url: string): Promise<void> {
    if (this.database.changeLog.leads) await this.connections.get(url)?.end(SyncStatusCode.OFFLINE)
    else await this.askLeader('disconnect', { url })

    await this.database.write([SYNC_NODES], {}, async transaction => {
      const nodes = transaction.table<SyncNode>(SYNC_NODES)
      const [node] = await nodes.listByIndex('url', [url])
      // A new connection may have begun meanwhile, which tells its own status.
      if (node && !this.connections.has(url)) await nodes.put({ ...node, status: SyncStatusCode.OFFLINE })
    })
  }

  /** For a database without connections. The next ones start with the whole of it. */
  async forget(): Promise<void> {
    await this.database.write([SYNC_NODES], {}, async transaction => {
      const nodes = transaction.table<SyncNode>(SYNC_NODES)
      await nodes.deleteMany((await nodes.listByIndex('type', ['remote'])).map(({ id }) => id))
    })
    this.database.changeLog.deleteOldChanges()
  }

  async getStatus(url: string): Promise<SyncStatusCode> {
    const node = this.database.isOpen ? await this.nodeOf(url) : null
    return node?.status ?? SyncStatusCode.OFFLINE
  }

  async nodeOf(url: string): Promise<SyncNode | null> {
    return (await this.database.table<SyncNode>(SYNC_NODES).listByIndex('url', [url]))[0] ?? null
  }

  /** On every instance, whichever of them is connected. */
  on(_event: 'statusChanged', listener: StatusListener): void {
    this.statusListeners.add(listener)
  }

  private async open(): Promise<void> {
    if (this.database.isClosed) throw new DatabaseClosedError(this.database.name)
    await this.database.open().catch((cause: unknown) => {
      throw new Error("Ledra.Syncable: Couldn't connect. Database failed to open", { cause })
    })
  }

  private start(url: string): SyncConnection {
    const connection = new SyncConnection(this.database, url, this.protocols, {
      ended: () => this.connections.delete(url),
      statusChanged: newStatus => {
        this.raise(newStatus, url)
        this.database.changeLog.messages
          .tellOthers('syncStatusChanged', { newStatus, url })
          .catch(reportUnlessClosed(`Other instances of database ${this.database.name} miss a sync status`))
      },
    })
    this.connections.set(url, connection)
    return connection
  }

  /** What was connected when the last leader went. */
  private reconnect(report: (url: string, error: unknown) => void): void {
    const connect = ({ status, url = '' }: SyncNode) => {
      if (status === SyncStatusCode.OFFLINE || !this.protocols.has(url)) return
      this.connect(url).catch((error: unknown) => report(url, error))
    }
    this.database
      .table<SyncNode>(SYNC_NODES)
      .listByIndex('type', ['remote'])
      .then(nodes => nodes.forEach(connect))
      .catch(reportUnlessClosed(`Database ${this.database.name} could not take up its connections`))
  }

  private async askLeader(type: string, request: Partial<NodeRequest>): Promise<void> {
    await this.database.changeLog.messages.askLeader(type, request)
  }

  private answer({ type, message, answer }: IncomingMessage): void {
    const { url, newStatus } = message as NodeRequest
    if (type === 'connect') answer(this.connect(url))
    if (type === 'disconnect') answer(this.disconnect(url))
    if (type === 'syncStatusChanged') this.raise(newStatus, url)
  }

  private raise(status: SyncStatusCode, url: string): void {
    for (const listener of this.statusListeners) listener(status, url)
  }
}
