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
import type { SyncNode } from './SyncNode'
import { Lead, nameOfThread } from './threadLocks'

const BATCH = 1000
const PAUSE_BETWEEN_DELETIONS = 500

export interface ChangeLogListeners {
  changes(changes: ChangeRecord[], partial: boolean): void
  /** The instance that led before is gone, and this one leads now. */
  takeover(): void
  message(message: IncomingMessage): void
  /** This instance is not among the readers any more and may have missed changes. */
  outOfSync(reason: string): void
}

/**
 * One instance's part in the change log of its database: it delivers the recorded changes, and clears away those that
 * every instance has read.
 */
export class ChangeLog {
  readonly messages: NodeMessages
  /** This instance among the readers of the log; null while the database is closed. */
  localNode: SyncNode | null = null
  private connection: Connection | null = null
  private reading: Promise<void> | null = null
  private recent = new RecentChanges()
  private stopListening = () => {}
  private deletion: ReturnType<typeof setTimeout> | undefined
  private announcement: ReturnType<typeof setTimeout> | undefined
  private committedRevision = 0
  /** How far the feed had come when the database was last closed. */
  private deliveredRevision = Infinity
  private formerId = 0
  /** The database was made anew since then: its revisions begin again. */
  isAnew = false
  private readonly lead: Lead
  private readonly poll = new Poll(() => this.work())

  constructor(
    private readonly database: string,
    private readonly listeners: ChangeLogListeners,
  ) {
    this.lead = new Lead(database, () => {
      listeners.takeover()
      this.run(() => this.messages.consume())
    })
    this.messages = new NodeMessages(
      database,
      () => {
        const { connection, localNode: node, leads } = this
        return connection && node ? { connection, node, leads } : null
      },
      () => contextHub.raise({ name: 'nodeMessage', event: { database } }),
      message => listeners.message(message),
    )
  }

  /** Of all open instances of the database one leads. */
  get leads(): boolean {
    return this.lead.isOurs
  }

  /** Before the opening of the database is over. */
  async start(connection: Connection): Promise<void> {
    const thread = await nameOfThread()
    const { result } = await connection.write([SYNC_NODES, CHANGES], {}, async transaction => {
      const latest = ((await transaction.table(CHANGES).highestKey()) as number | null) ?? 0
      const node = { myRevision: Math.min(latest, this.deliveredRevision), type: 'local' as const, thread }
      const nodes = transaction.table<SyncNode>(SYNC_NODES)
      // A connection that was lost has left it there, and with it all that this instance had not read.
      if ((await nodes.get(this.formerId))?.thread === thread) await nodes.delete(this.formerId)
      return { node: { ...node, id: (await nodes.put(node as SyncNode)) as number }, latest }
    })
    const { node, latest } = result
    await this.lead.seek()
    this.isAnew = latest < this.deliveredRevision && this.deliveredRevision !== Infinity
    this.connection = connection
    this.localNode = node
    this.recent = new RecentChanges()
    contextHub.startFrom(this.database, latest)
    this.listen()
    this.poll.start()
    this.run(() => this.cleanUp())
    // Signals of the last changes can be lost with a connection, so the log is read once.
    if (node.myRevision < latest) this.run(() => this.read())
  }

  async stop(): Promise<void> {
    const { connection, localNode } = this
    this.stopListening()
    this.poll.stop()
    clearTimeout(this.deletion)
    clearTimeout(this.announcement)
    this.announcement = undefined
    this.connection = null
    this.localNode = null
    if (!connection || !localNode) return

    await this.reading?.catch(() => {})
    this.deliveredRevision = localNode.myRevision
    this.formerId = localNode.id
    try {
      await connection.write([SYNC_NODES], {}, transaction => transaction.table(SYNC_NODES).delete(localNode.id))
    } finally {
      this.lead.giveUp()
    }
  }

  /**
   * Called with what this instance has just committed. The listeners hear of it a moment later, after the saving code.
   */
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

  /** Notes how far this instance has read, and removes dead ones and the changes that nobody needs any more. */
  async cleanUp(): Promise<void> {
    const { connection, node } = this.open()
    if (!(await this.keep(connection, node))) return this.listeners.outOfSync('Out of sync')
    await removeDeadNodes(connection, node)
    this.deleteOldChanges()
  }

  deleteOldChanges(): void {
    this.run(async () => {
      if (!(await deleteSomeOldChanges(this.open().connection))) return
      clearTimeout(this.deletion)
      this.deletion = setTimeout(() => this.deleteOldChanges(), PAUSE_BETWEEN_DELETIONS)
    })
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
        // After each part of a long list, requests that have arrived meanwhile are answered first.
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

  /** False when this instance is not among the readers any more: the browser has thrown the database away. */
  private async keep(connection: Connection, node: SyncNode): Promise<boolean> {
    const { result } = await connection.write([SYNC_NODES], {}, async transaction => {
      const nodes = transaction.table<SyncNode>(SYNC_NODES)
      const stored = await nodes.get(node.id)
      if (!stored) return false
      return nodes.update(node.id, { myRevision: Math.max(stored.myRevision, node.myRevision) })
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
