import { createTurns } from '@/shared/timing'
import { DatabaseClosedError } from '../../layer/errors'
import type { OutgoingChange } from '../changeSets/changes'
import type {
  ApplyIncoming,
  ISyncProtocol,
  MarkAccepted,
  PersistedContext,
  SyncCall,
  SyncFailed,
} from '../engine/ISyncProtocol'
import { fetchAndApplyRemoteChanges } from '../pull/fetchAndApplyRemoteChanges'
import { processLocalChanges } from '../push/processLocalChanges'
import { pushAhead } from '../push/pushAhead'
import { pushOwed } from '../push/pushOwed'
import { UnstoredRecords } from '../push/UnstoredRecords'
import type { SyncedRecord } from '../services/SyncableService'
import { checkCompatibility } from './checkCompatibility'
import { CloudWrapper } from './CloudWrapper'
import { demand, incrementalRetry, ShouldDisconnectError } from './replies'
import { tablesOf, type Session, type Synced } from './Session'
import { prepareContext } from './SyncContext'

/** Milliseconds. The first message from the backend starts a pull at once. Those that follow within this time start one. */
const GATHERING = 250
/** Milliseconds after which refused changes are sent once more, without a new connection. */
const SECOND_CHANCE = 300_000

/** A failure that a retry cannot mend, such as nobody being signed in. */
class ConnectionRefused extends Error {}

export interface Channel {
  /** How many records are sent at a time. A pull has to wait for them. */
  slice: number
  /** Waits for the running exchange of this other channel: an image needs its page first. */
  after?: CloudSyncProtocol
  /** Called after the first pull and push of each connection. */
  onConnected?: () => void
  /** Called after each pull and push that went well. */
  onExchanged?: () => void
}

/**
 * Exchanges the tables of one channel with the backend. Each connection pulls what others wrote, pushes what was
 * written here, and then stays: a message on the socket starts the next pull, and a change here the next push. These
 * never overlap.
 *
 * Failures end the connection. Without a network the next one begins when the backend can be reached again, and after
 * other failures at ever longer intervals.
 */
export class CloudSyncProtocol implements ISyncProtocol {
  readonly tables: string[]
  /** Ends the running connection when it is aborted. */
  private connection: AbortController | null = null
  /** Pulls and pushes run one after the other, also those of a new connection after those of the last. */
  private readonly inTurn = createTurns()
  private failures = 0
  private readonly unstored: UnstoredRecords
  /** Starts a pull. Does nothing without a connection. */
  fetchSoon = () => {}
  /** Resolves when a pull that begins now is over, or at once without a connection. */
  fetchNow = () => Promise.resolve()

  constructor(
    readonly synced: Synced,
    private readonly channel: Channel,
  ) {
    this.tables = tablesOf(synced)
    this.unstored = new UnstoredRecords(synced)
  }

  get slice(): number {
    return this.channel.slice
  }

  sync({ context, changes, applyIncoming, markAccepted, syncDone, syncFailed }: SyncCall): void {
    this.abort()
    const connection = (this.connection = new AbortController())
    const { signal } = connection
    const exchange = (work: () => Promise<void>) => this.exchange(signal, syncFailed, work)

    exchange(async () => {
      const session = await this.open(context, applyIncoming, signal)
      this.registerRemoteFetchListener(session, exchange)
      await pushAhead(session, changes)
      await fetchAndApplyRemoteChanges(session)
      await pushOwed(session, true)
      await this.push(session, changes, markAccepted)
      syncDone({
        react: (next, accept) => exchange(() => this.push(session, next, accept)),
        disconnect: () => connection.abort(),
      })
      this.channel.onConnected?.()
    })
  }

  /**
   * Needed beside `disconnect`, which the engine only has after the first exchange of a connection. Whoever connects again
   * has a reason, such as that the backend is back, so earlier failures no longer make the pauses longer.
   */
  stop(): void {
    this.failures = 0
    this.abort()
  }

  /** Resolves when no request is under way any more. */
  settled(): Promise<void> {
    return this.inTurn.settled()
  }

  /** For records that the database has no room for. Answers whether the cloud has everything that is not stored. */
  async sendUnstored(table: string, records: SyncedRecord[]): Promise<boolean> {
    try {
      await this.checkAccess()
      return await this.unstored.send(table, records)
    } catch (error) {
      console.warn(`What is not stored of ${this.synced.database.name} is not in the cloud either`, error)
      return false
    }
  }

  private async checkAccess(): Promise<void> {
    const { context, vaultId } = this.synced
    const { account, keys } = context.$deviceService
    if (!(await account.getUser())?.credentials) throw new ConnectionRefused('Is Not Logged In')
    if (vaultId && keys.isLocked) throw new ConnectionRefused('The keys are locked')
  }

  private async open(persisted: PersistedContext, apply: ApplyIncoming, signal: AbortSignal): Promise<Session> {
    const { context, vaultId } = this.synced
    await this.checkAccess()
    if (!context.$deviceService.cloud.isOnline) throw new ShouldDisconnectError('Network offline')
    if (!vaultId) await this.checkAccount()

    const syncContext = await prepareContext(persisted, this.tables)
    // After a failure here the engine ends the connection for good. The network check then starts a new one. One that was
    // closed before tells nothing of the network.
    const applyIncoming: ApplyIncoming = (...given) =>
      apply(...given).catch((error: unknown) => {
        if (error instanceof DatabaseClosedError) throw error
        this.report(error)
        throw new ShouldDisconnectError(error)
      })
    signal.throwIfAborted()
    return { ...this.synced, syncContext, applyIncoming, signal, givenUp: new Set(), tooLarge: [] }
  }

  private async checkAccount(): Promise<void> {
    const { context } = this.synced
    const userService = new CloudWrapper(context, 'user')
    const { data: user } = await demand(userService.retrieve('', ''))
    if (!user) throw new ShouldDisconnectError('could not fetch user for compatibility check')
    const { compatible, message } = await checkCompatibility(context, userService, user)
    context.$deviceService.cloud.noteCompatibility(compatible)
    if (!compatible) throw new ConnectionRefused(message)
  }

  private async push(session: Session, changes: OutgoingChange[], markAccepted: MarkAccepted): Promise<void> {
    if (!session.context.$deviceService.cloud.isOnline) throw new ShouldDisconnectError('Network offline')
    // Of what was set aside the cloud may have more than it said, and others may have gone on from there.
    if (session.givenUp.size > 0) await fetchAndApplyRemoteChanges(session)
    await processLocalChanges(session, changes)
    // Before `markAccepted`: a pull in between finds in the log on what these changes were based.
    await pushOwed(session, false)
    await markAccepted()
  }

  /** Called before the first pull, so that nothing written during it is missed. */
  private registerRemoteFetchListener(session: Session, exchange: (work: () => Promise<void>) => void): void {
    const { signal, services, givenUp, news } = session
    let gathering: ReturnType<typeof setTimeout> | undefined
    /** Not by the clock: when that is set back, nothing would be pulled until it is there again. */
    let pulledAt = -Infinity

    const pull = async ({ isSecondChance = false } = {}) => {
      gathering = undefined
      pulledAt = performance.now()
      await fetchAndApplyRemoteChanges(session)
      // Not before the pull: a push in between would forget what the cloud may have taken without an answer.
      if (isSecondChance) givenUp.clear()
      await pushOwed(session, true)
    }
    const pullSoon = () => {
      const delay = Math.max(0, pulledAt + GATHERING - performance.now())
      gathering ??= setTimeout(() => exchange(pull), delay)
    }
    const secondChance = setInterval(() => {
      if (givenUp.size > 0) exchange(() => pull({ isSecondChance: true }))
    }, SECOND_CHANCE)

    this.fetchSoon = pullSoon
    this.fetchNow = () => {
      clearTimeout(gathering)
      if (!signal.aborted) exchange(pull)
      return this.settled()
    }
    const stopListening = news.listen(kind => {
      if (!kind || services.some(({ service }) => service.entity === kind)) pullSoon()
    })
    signal.addEventListener('abort', () => {
      clearTimeout(gathering)
      clearInterval(secondChance)
      stopListening()
    })
  }

  private exchange(signal: AbortSignal, syncFailed: SyncFailed, work: () => Promise<void>): void {
    void this.inTurn(async () => {
      try {
        await this.channel.after?.settled()
        signal.throwIfAborted()
        await this.unstored.settle()
        await work()
        this.failures = 0
        this.channel.onExchanged?.()
      } catch (error) {
        this.fail(error, signal, syncFailed)
      }
    })
  }

  private fail(error: unknown, signal: AbortSignal, syncFailed: SyncFailed): void {
    const isOutOfReach = error instanceof ShouldDisconnectError
    if (isOutOfReach) this.synced.context.$deviceService.cloud.startNetworkCheck()
    if (signal.aborted) return
    this.abort()
    if (isOutOfReach || error instanceof ConnectionRefused) return syncFailed(error, Infinity)
    console.warn(`The sync of ${this.synced.database.name} starts over`, error)
    // The account may have got keys, or others than those that are here.
    if (this.synced.vaultId) this.synced.context.$deviceService.cloud.fetchConfiguration()
    syncFailed(error, incrementalRetry(++this.failures))
  }

  private abort(): void {
    this.connection?.abort()
    this.connection = null
  }

  private report(error: unknown): void {
    console.error(error)
    this.synced.context.emit('crashReport', 'trackError', error)
  }
}
