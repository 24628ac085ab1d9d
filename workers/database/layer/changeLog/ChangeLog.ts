import type { Platform } from '@/shared/config'
import type { ChangeRecord } from '@/shared/records'
import type { Connection } from '../Connection'
import { DatabaseClosedError } from '../errors'
import { CHANGES, isObserved, SYNC_NODES } from '../schema'
import { deleteSomeOldChanges, removeDeadNodes } from './cleanUp'
import { contextHub } from './ContextHub'
import { NodeMessages, type IncomingMessage } from './NodeMessages'
import { Poll } from './Poll'
import { RecentChanges } from './RecentChanges'
import { readChanges } from './readChanges'
import { asClosed, joinAsLocalNode, type SyncNode } from './SyncNode'

const HEARTBEAT = 24_000
const BATCH = 1000
const PAUSE_BETWEEN_DELETIONS = 500

export interface ChangeLogListeners {
  changes(changes: ChangeRecord[], partial: boolean): void
  /** True when this instance took the place of a dead master. */
  cleanup(tookOver: boolean): void
  message(message: IncomingMessage): void
  /** This instance was taken for dead and may have missed changes. */
  outOfSync(reason: string): void
}

/**
 * One instance's part in the change log of its database: it delivers the recorded changes, shows that it is alive,
 * and clears away instances that are not.
 */
export class ChangeLog {
  readonly messages: NodeMessages
  /** This instance among the readers of the log; null while the database is closed. */
  localNode: SyncNode | null = null
  private connection: Connection | null = null
  private reading: Promise<void> | null = null
  private recent = new RecentChanges()
  private stopListening = () => {}
  private heartbeats: ReturnType<typeof setInterval> | undefined
  private deletion: ReturnType<typeof setTimeout> | undefined
  private announcement: ReturnType<typeof setTimeout> | undefined
  private committedRevision = 0
  /** How far the feed had come when the database was last closed. */
  private deliveredRevision = Infinity
  /** The database was made anew since then: its revisions begin again. */
  isAnew = false
  private readonly poll = new Poll(() => this.work())

  constructor(
    private readonly database: string,
    private readonly platform: Platform,
    private readonly listeners: ChangeLogListeners,
  ) {
    this.messages = new NodeMessages(
      database,
      () => (this.connection && this.localNode ? { connection: this.connection, node: this.localNode } : null),
      () => contextHub.raise({ name: 'nodeMessage', event: { database } }),
      message => listeners.message(message),
    )
  }

  /** Before the opening of the database is over. */
  async start(connection: Connection): Promise<void> {
    const { result } = await connection.write([SYNC_NODES, CHANGES], {}, async transaction => {
      const latest = ((await transaction.table(CHANGES).highestKey()) as number | null) ?? 0
      const node = await joinAsLocalNode(transaction, Math.min(latest, this.deliveredRevision), this.platform)
      return { node, latest }
    })
    const { node, latest } = result
    this.isAnew = latest < this.deliveredRevision && this.deliveredRevision !== Infinity
    this.connection = connection
    this.localNode = node
    this.recent = new RecentChanges()
    contextHub.startFrom(this.database, latest)
    this.listen()
    this.poll.start()
    this.heartbeats = setInterval(() => this.run(() => this.beat()), HEARTBEAT)
    this.run(() => this.cleanUp())
    // A connection that was lost took the news of the last changes with it.
    if (node.myRevision < latest) this.run(() => this.read())
  }

  async stop(): Promise<void> {
    const { connection, localNode } = this
    this.stopListening()
    this.poll.stop()
    clearInterval(this.heartbeats)
    clearTimeout(this.deletion)
    clearTimeout(this.announcement)
    this.announcement = undefined
    this.connection = null
    this.localNode = null
    if (!connection || !localNode) return

    await this.reading?.catch(() => {})
    this.deliveredRevision = localNode.myRevision
    await connection.write([SYNC_NODES], {}, transaction =>
      transaction.table<SyncNode>(SYNC_NODES).update(localNode.id, asClosed(localNode)),
    )
    contextHub.raise({ name: 'nodeLeaving', event: { database: this.database, nodeId: localNode.id } })
  }

  /** Changes that this instance has committed. Whoever made them gets the answer before the work that follows begins. */
  announce(changes: readonly ChangeRecord[]): void {
    this.recent.add(changes)
    this.committedRevision = changes.at(-1)!.rev!
    this.announcement ??= setTimeout(() => {
      this.announcement = undefined
      contextHub.announceRevision(this.database, this.committedRevision)
    })
  }

  /** Delivers what was committed since the last reading; one reading at a time. */
  read(): Promise<void> {
    this.reading ??= Promise.resolve().then(() => this.readAll())
    return this.reading
  }

  /** Removes dead instances and the changes that nobody needs any more. */
  async cleanUp(): Promise<void> {
    const { connection, node } = this.open()
    if (!(await this.keep(connection, node))) return this.listeners.outOfSync('Out of sync')
    const tookOver = await removeDeadNodes(connection, node)
    if (tookOver) node.isMaster = 1
    this.deleteOldChanges()
    this.listeners.cleanup(tookOver)
  }

  deleteOldChanges(): void {
    this.run(async () => {
      if (!(await deleteSomeOldChanges(this.open().connection))) return
      clearTimeout(this.deletion)
      this.deletion = setTimeout(() => this.deleteOldChanges(), PAUSE_BETWEEN_DELETIONS)
    })
  }

  /** Shows that this instance is alive. */
  async beat(): Promise<void> {
    const { connection, node } = this.open()
    const isKnown = await this.keep(connection, node)
    if (!isKnown) this.listeners.outOfSync('closing db because of nonexisting sync node')
  }

  private async readAll(): Promise<void> {
    let wasPartial = false
    try {
      for (;;) {
        const { connection, node } = this.open()
        const announced = contextHub.latestRevision(this.database)
        const changes = await this.nextChanges(connection, node.myRevision)
        const partial = changes.length === BATCH
        if (changes.length > 0 || wasPartial) this.listeners.changes(changes, partial)
        node.myRevision = changes.at(-1)?.rev ?? node.myRevision

        const latest = contextHub.latestRevision(this.database)
        const isThrough = latest <= node.myRevision || (changes.length === 0 && latest <= announced)
        if (!partial && isThrough) return
        wasPartial = partial
        // Thousands of changes keep the thread busy for long; requests that have come in go first.
        await new Promise(resolve => setTimeout(resolve))
      }
    } finally {
      this.reading = null
    }
  }

  private async nextChanges(connection: Connection, after: number): Promise<ChangeRecord[]> {
    const recent = this.recent.takeAfter(after, BATCH)
    if (recent.length > 0) return recent
    const observed = connection.tables.filter(isObserved)
    return connection.read([...observed, CHANGES], transaction => readChanges(transaction, after, BATCH))
  }

  /**
   * Notes how far this instance has read, about once a second while it reads. False when someone took it for dead and
   * removed it.
   */
  private async keep(connection: Connection, node: SyncNode): Promise<boolean> {
    const { result } = await connection.write([SYNC_NODES], {}, async transaction => {
      const nodes = transaction.table<SyncNode>(SYNC_NODES)
      const stored = await nodes.get(node.id)
      if (!stored) return false
      const myRevision = Math.max(stored.myRevision, node.myRevision)
      return nodes.update(node.id, { lastHeartBeat: Date.now(), deleteTimeStamp: null, myRevision })
    })
    return result
  }

  private async work(): Promise<void> {
    for (const step of [() => this.read(), () => this.cleanUp(), () => this.messages.consume()]) {
      await step().catch(error => this.report(error))
    }
  }

  private listen(): void {
    const { database } = this
    this.stopListening = contextHub.listen(({ name, event }) => {
      if (event.database !== database) return
      if (name === 'nodeMessage') return this.run(() => this.messages.consume())
      if (name === 'nodeLeaving') return this.run(() => this.cleanUp())
      this.poll.signal()
      if (name === 'latestRevisionIncremented' && event.revision > (this.localNode?.myRevision ?? 0)) {
        this.run(() => this.read())
      }
    })
  }

  private open(): { connection: Connection; node: SyncNode } {
    if (!this.connection || !this.localNode) throw new DatabaseClosedError(this.database)
    return { connection: this.connection, node: this.localNode }
  }

  private run(step: () => Promise<unknown>): void {
    step().catch(error => this.report(error))
  }

  /** That the database was closed meanwhile is no failure of the log. */
  private report(error: unknown): void {
    if (error instanceof DatabaseClosedError || !this.connection) return
    console.error(`The change log of database ${this.database} failed`, error)
  }
}
