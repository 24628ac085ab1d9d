/*
 * Keeps an endpoint in step with the database: it opens the node, hands unaccepted changes to the
 * protocol's `sync`, and then passes local changes to the continuation as they are made. The
 * `round` field is what these steps share. Callbacks hold the round they began in and compare it
 * with the field, so replacing or clearing it silences them. A failure with a finite delay leads
 * to a new round with a new sync call; other failures end the connection.
 */
import { SyncStatusCode } from '@/shared/constants'
import { createTurns } from '@/shared/timing'
import type { Database } from '../../layer/Database'
import { DatabaseClosedError, reportUnlessClosed } from '../../layer/errors'
import type { Reading } from '../changeSets/changes'
import type { ApplyIncoming, Continuation, ISyncProtocol } from './ISyncProtocol'
import { RemoteNode } from './RemoteNode'

export interface ConnectionListeners {
  statusChanged(status: SyncStatusCode): void
  ended(): void
}

/** One sync call and what follows from it. Late answers of an earlier round are ignored. */
interface Round {
  node: RemoteNode
  continuation?: Continuation
  stopListening?: () => void
  timer?: ReturnType<typeof setTimeout>
}

/** A database's connection to one endpoint, from its first sync call until it is ended. */
export class SyncConnection {
  /** Settles with the first sync call. */
  readonly connectPromise: Promise<void>
  private firstCall!: { resolve(): void; reject(error: unknown): void }
  private node: RemoteNode | null = null
  private round: Round | null = null
  private isOn = true
  private readonly applyInTurn = createTurns()

  constructor(
    private readonly database: Database,
    private readonly url: string,
    private readonly protocols: ReadonlyMap<string, ISyncProtocol>,
    private readonly listeners: ConnectionListeners,
  ) {
    this.connectPromise = new Promise((resolve, reject) => (this.firstCall = { resolve, reject }))
    this.start().catch((error: unknown) => this.end(SyncStatusCode.ERROR, error))
  }

  /** Without a status the stored one stays, and the next opening connects again. */
  async end(status?: SyncStatusCode, error?: unknown): Promise<void> {
    if (!this.isOn) return
    // Cleared before anything else, so that a second call returns at once and a `start` that is
    // still opening the node makes no sync call.
    this.isOn = false
    this.listeners.ended()
    this.dropRound()
    // Ended on request, without an error: whoever still waits for the first call gets an answer.
    if (error === undefined) this.firstCall.resolve()
    else this.firstCall.reject(error)
    // The node outlives its round, so the status can still be stored. Before the node is open,
    // this does nothing.
    if (status !== undefined) await this.setStatus(status)
    await this.applyInTurn.settled()
  }

  private async start(): Promise<void> {
    const node = await RemoteNode.open(this.database, this.url, this.protocols)
    if (!this.isOn) return
    this.node = node
    this.call(node, SyncStatusCode.CONNECTING)
  }

  private call(node: RemoteNode, status?: SyncStatusCode): void {
    const round: Round = { node }
    this.round = round
    if (status !== undefined) void this.setStatus(status)
    this.sync(round).catch((error: unknown) => this.fail(round, error))
  }

  private async sync(round: Round): Promise<void> {
    const { node } = round
    const reading = await node.read()
    if (round !== this.round) return

    let accepted: Promise<void> | undefined
    let continuation: Continuation | undefined
    // The protocol may accept and finish in either order, and whichever comes second gets past the
    // check. Clearing `continuation` lets the reaction start once only, even if `markAccepted` is
    // called again.
    const goOnWhenBoth = () => {
      const next = continuation
      if (!accepted || !next) return
      continuation = undefined
      accepted.then(
        () => this.reactToChanges(round, next),
        (error: unknown) => this.fail(round, error),
      )
    }
    const markAccepted = () => {
      accepted = this.accept(round, reading)
      goOnWhenBoth()
      return accepted
    }
    const syncDone = (next: Continuation) => {
      // This continuation never got into the round, so `dropRound` cannot disconnect it.
      if (round !== this.round) return disconnectQuietly(next)
      round.continuation = continuation = next
      this.firstCall.resolve()
      goOnWhenBoth()
    }
    await this.protocols.get(this.url)!.sync({
      context: node.context,
      changes: reading.changes,
      applyIncoming: (...given) => this.apply(round, ...given),
      markAccepted,
      syncDone,
      syncFailed: (error, again) => this.fail(round, error, again),
    })
  }

  /** Changes that are made while the backend is busy are sent together afterwards. */
  private reactToChanges(round: Round, continuation: Continuation): void {
    if (round !== this.round) return
    // True from the start of a read until a read finds nothing left, so only one hand-over runs at
    // a time.
    let isWaiting = false
    let hasNews = false

    const handOver = async () => {
      const reading = await round.node.read()
      if (round !== this.round) return
      if (reading.changes.length > 0) {
        // Accepting starts the next read, so a backlog goes out slice by slice until a reading is
        // empty.
        const markAccepted = () => this.accept(round, reading).then(react)
        return continuation.react(reading.changes, markAccepted)
      }
      isWaiting = false
      // The news may have been logged after the read, so the log is read again before the status
      // becomes online.
      if (hasNews) react()
      else void this.setStatus(SyncStatusCode.ONLINE)
    }
    const react = () => {
      isWaiting = true
      hasNews = false
      handOver().catch((error: unknown) => {
        reportUnlessClosed(`Got ${error instanceof Error ? error.message : error} caught by reactToChanges`)(error)
        this.fail(round, error)
      })
    }

    const { tables } = this.protocols.get(this.url)!
    round.stopListening = this.database.on('changes', changes => {
      // While idle, changes of other tables only move the node along. During a hand-over they
      // count as news, and the next read sorts them out.
      if (!isWaiting && !changes.some(({ table }) => tables.includes(table))) {
        return round.node.passOver(changes.at(-1)?.rev)
      }
      void this.setStatus(SyncStatusCode.SYNCING)
      if (isWaiting) hasNews = true
      else react()
    })
    // Picks up what did not fit into the slice of the sync call or was logged during it.
    react()
  }

  /** If the connection has ended meanwhile, the changes are sent again by the next one. */
  private async accept(round: Round, { position }: Reading): Promise<void> {
    if (round === this.round) await round.node.accept(position)
  }

  private apply(round: Round, ...given: Parameters<ApplyIncoming>): Promise<void> {
    return this.applyInTurn(async () => {
      // Compared when the turn comes, not when the changes were handed in, so that a batch whose
      // round is over by then is refused.
      if (round !== this.round) throw new DatabaseClosedError(this.database.name)
      try {
        await round.node.apply(...given)
      } catch (error) {
        this.fail(round, error)
        throw error
      }
    })
  }

  private fail(round: Round, error: unknown, again?: number): void {
    if (round !== this.round) return
    // No delay, NaN and Infinity all end the connection.
    if (!Number.isFinite(again)) return void this.end(SyncStatusCode.ERROR, error)

    // Whoever waits for the first call learns of the failure although a retry follows. Once the
    // promise has settled, this has no effect.
    this.firstCall.reject(error)
    this.dropRound()
    const { node } = round
    // The waiting time is a round of its own, so that ending the connection also clears the timer.
    this.round = { node, timer: setTimeout(() => this.call(node, SyncStatusCode.SYNCING), again) }
    void this.setStatus(SyncStatusCode.ERROR_WILL_RETRY)
  }

  private dropRound(): void {
    const { round } = this
    // Cleared before the calls below, so that whatever they set off finds the round over.
    this.round = null
    clearTimeout(round?.timer)
    round?.stopListening?.()
    if (round?.continuation) disconnectQuietly(round.continuation)
  }

  /**
   * Tells and stores the status. "Connecting" is told in any case, since an earlier run may have left it in the stored
   * row.
   */
  private async setStatus(status: SyncStatusCode): Promise<void> {
    const { node } = this
    if (!node || (node.row.status === status && status !== SyncStatusCode.CONNECTING)) return
    node.row.status = status
    try {
      await node.save()
      // Listeners hear of a status only once it is stored.
      this.listeners.statusChanged(status)
    } catch (error) {
      reportUnlessClosed(`The sync status of database ${this.database.name} was not stored`)(error)
    }
  }
}

function disconnectQuietly(continuation: Continuation): void {
  // The async wrapper turns a synchronous throw into a rejection, so one catch covers both.
  const disconnect = async () => continuation.disconnect()
  disconnect().catch(() => {})
}
