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
import { pushOwed } from '../push/pushOwed'
import { checkCompatibility } from './checkCompatibility'
import { CloudWrapper } from './CloudWrapper'
import { demand, incrementalRetry, ShouldDisconnectError } from './replies'
import { tablesOf, type Session, type Synced } from './Session'
import { prepareContext } from './SyncContext'

/** News of the cloud that follow each other closely start one pull. */
const GATHERING = 250
/** After so long a connection that lasts sends again what the cloud would not take. */
const SECOND_CHANCE = 300_000

/** No retry would help. */
class ConnectionRefused extends Error {}

export interface Road {
  /** Records in memory at a time. What the cloud has brings waits for them to be sent. */
  slice: number
  /** Nothing begins here before that has come to an end: images follow their pages. */
  after?: CloudSyncProtocol
  /** Follows each connection's first pull and push. */
  onConnected?: () => void
}

/** Keeps the tables of a database in step with the cloud: each connection pulls, pushes, and then does either as news come. */
export class CloudSyncProtocol implements ISyncProtocol {
  readonly tables: string[]
  /** Of the connection that runs. */
  private connection: AbortController | null = null
  /** Pulls and pushes follow one another, also from one connection to the next. */
  private readonly inTurn = createTurns()
  private failures = 0
  /** Has the connection pull. */
  fetchSoon = () => {}

  constructor(
    readonly synced: Synced,
    private readonly road: Road,
  ) {
    this.tables = tablesOf(synced)
  }

  get slice(): number {
    return this.road.slice
  }

  sync({ context, changes, applyIncoming, markAccepted, syncDone, syncFailed }: SyncCall): void {
    this.stop()
    const connection = (this.connection = new AbortController())
    const { signal } = connection
    const exchange = (work: () => Promise<void>) => this.exchange(signal, syncFailed, work)

    exchange(async () => {
      const session = await this.open(context, applyIncoming, signal)
      this.registerRemoteFetchListener(session, exchange)
      await fetchAndApplyRemoteChanges(session)
      await pushOwed(session, true)
      await this.push(session, changes, markAccepted)
      syncDone({
        react: (next, accept) => exchange(() => this.push(session, next, accept)),
        disconnect: () => connection.abort(),
      })
      this.road.onConnected?.()
    })
  }

  /** The engine tells only a connection that has come through its first exchange that it is over. */
  stop(): void {
    this.connection?.abort()
    this.connection = null
  }

  /** Resolves when no request is under way any more. */
  settled(): Promise<void> {
    return this.inTurn.settled()
  }

  private async open(persisted: PersistedContext, apply: ApplyIncoming, signal: AbortSignal): Promise<Session> {
    const { context, vaultId } = this.synced
    const { account, cloud, keys } = context.$deviceService
    if (!(await account.getUser())?.credentials) throw new ConnectionRefused('Is Not Logged In')
    if (vaultId && keys.isLocked) throw new ConnectionRefused('The keys are locked')
    if (!cloud.isOnline) throw new ShouldDisconnectError('Network offline')
    if (!vaultId) await this.checkAccount()

    const syncContext = await prepareContext(persisted, this.tables)
    // The engine ends a connection whose changes it cannot apply, so only the network check can bring it back.
    const applyIncoming: ApplyIncoming = (...given) =>
      apply(...given).catch((error: unknown) => {
        if (!signal.aborted) this.report(error)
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
    context.$deviceService.cloud.isCompatible = compatible
    if (!compatible) throw new ConnectionRefused(message)
  }

  private async push(session: Session, changes: OutgoingChange[], markAccepted: MarkAccepted): Promise<void> {
    if (!session.context.$deviceService.cloud.isOnline) throw new ShouldDisconnectError('Network offline')
    await processLocalChanges(session, changes)
    // Until the changes are accepted, the log tells a pull what they were made on.
    await pushOwed(session, false)
    await markAccepted()
  }

  /** From before the first pull on, or a change that falls between would be missed. */
  private registerRemoteFetchListener(session: Session, exchange: (work: () => Promise<void>) => void): void {
    const { signal, services, givenUp, news } = session
    let gathering: ReturnType<typeof setTimeout> | undefined

    const pull = async () => {
      gathering = undefined
      await fetchAndApplyRemoteChanges(session)
      await pushOwed(session, true)
    }
    const pullSoon = () => void (gathering ??= setTimeout(() => exchange(pull), GATHERING))
    const secondChance = setInterval(() => {
      if (givenUp.size > 0) pullSoon()
      givenUp.clear()
    }, SECOND_CHANCE)

    this.fetchSoon = pullSoon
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
        await this.road.after?.settled()
        signal.throwIfAborted()
        await work()
        this.failures = 0
      } catch (error) {
        this.fail(error, signal, syncFailed)
      }
    })
  }

  private fail(error: unknown, signal: AbortSignal, syncFailed: SyncFailed): void {
    const isOutOfReach = error instanceof ShouldDisconnectError
    if (isOutOfReach) this.synced.context.$deviceService.cloud.startNetworkCheck()
    if (signal.aborted) return
    this.stop()
    if (isOutOfReach || error instanceof ConnectionRefused) return syncFailed(error, Infinity)
    console.warn(`The sync of ${this.synced.database.name} starts over`, error)
    syncFailed(error, incrementalRetry(++this.failures))
  }

  private report(error: unknown): void {
    if (error instanceof DatabaseClosedError) return
    console.error(error)
    this.synced.context.emit('crashReport', 'trackError', error)
  }
}
