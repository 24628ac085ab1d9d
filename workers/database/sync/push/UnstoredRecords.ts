import { ChangeType } from '@/shared/records'
import { idsOf } from '../../base/Fields'
import { recordKey } from '../changeSets/readChangesSince'
import { readCloudStates, storeCloudStates, type CloudState } from '../protocol/cloudStates'
import { isSuccess } from '../protocol/replies'
import type { Synced } from '../protocol/Session'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { stateAfter } from './noteOutcomes'
import { prepareSendings } from './prepareSendings'
import { sendPrepared } from './sendChanges'

/** Milliseconds. */
const LONGEST_SENDING = 60_000
/** Milliseconds. Whoever has not tried to save a record for so long does not want to any more. */
const PATIENCE = 60_000

interface Unstored {
  table: string
  record: SyncedRecord
  lastAttempt: number
  progress: 'waiting' | 'refused' | 'sent' | 'stored'
}

/**
 * Sends records past the database while that has no room for them. So a tab can be closed without losing words that the
 * cloud could take.
 *
 * Nothing is owed here: whoever saves such a record goes on trying, each time with its present state, which is sent too.
 * Once it is stored, it takes the usual road.
 */
export class UnstoredRecords {
  private readonly records = new Map<string, Unstored>()
  /** What the cloud has of them. */
  private readonly states = new Map<string, CloudState>()
  private sending: Promise<void> | null = null

  constructor(private readonly synced: Synced) {
    synced.database.on('changes', changes => {
      for (const change of changes) {
        const unstored = this.records.get(recordKey(change))
        if (unstored && typeof change.source !== 'number') unstored.progress = 'stored'
      }
    })
  }

  /** Answers whether the cloud has all that is not stored here. */
  async send(table: string, records: SyncedRecord[]): Promise<boolean> {
    for (const record of records) {
      const key = recordKey({ table, key: record.id })
      this.records.set(key, { table, record, lastAttempt: Date.now(), progress: 'waiting' })
    }
    this.sending ??= this.sendWaiting().finally(() => (this.sending = null))
    await this.sending
    return [...this.records.values()].every(({ progress }) => progress === 'sent' || progress === 'stored')
  }

  /**
   * Called before each exchange. It fails while anything is not stored: what was sent past the database would come back
   * like somebody else's change, and the same words be there twice.
   */
  async settle(): Promise<void> {
    await this.sending?.catch(() => {})
    const isOver = ({ progress, lastAttempt }: Unstored) => progress === 'stored' || lastAttempt + PATIENCE < Date.now()
    const over = [...this.records].filter(([, unstored]) => isOver(unstored))
    const stored = over.filter(([, { progress }]) => progress === 'stored')
    const known = stored.flatMap(([key]) => this.states.get(key) ?? [])
    await storeCloudStates(this.synced.database, known)
    for (const [key] of over) {
      this.records.delete(key)
      this.states.delete(key)
    }
    if (this.records.size > 0) throw new Error('There is no room for what was changed here')
  }

  private async sendWaiting(): Promise<void> {
    for (;;) {
      const waiting = [...this.records.values()].filter(({ progress }) => progress === 'waiting')
      const service = this.synced.services.find(({ tableName }) => waiting.some(({ table }) => table === tableName))
      if (!service) return
      const next = waiting.filter(({ table }) => table === service.tableName)
      for (const unstored of next) unstored.progress = 'refused'
      await this.sendTable(service, next)
    }
  }

  private async sendTable(service: SyncableService, unstored: Unstored[]): Promise<void> {
    const { tableName: table, indexedDB } = service
    const records = unstored.map(({ record }) => record)
    const states = await readCloudStates(this.synced.database, table, idsOf(records))
    for (const key of idsOf(records)) {
      const state = this.states.get(recordKey({ table, key }))
      if (state) states.set(key, state)
    }
    const session = { ...this.synced, signal: AbortSignal.timeout(LONGEST_SENDING), tooLarge: [] }
    const edits = idsOf(records).map(key => ({ type: ChangeType.CREATE, key, fields: [] }))
    const present = { records: await indexedDB.openForCloud(records), states }
    const { sendings } = await prepareSendings(session, service, edits, present)
    await sendPrepared(session, service, sendings, outcomes => {
      for (const outcome of outcomes.filter(isSuccess)) {
        this.states.set(recordKey(outcome.sending.state), stateAfter(outcome))
        const sent = unstored.find(({ record }) => record.id === outcome.sending.key)
        if (sent?.progress === 'refused') sent.progress = 'sent'
      }
    })
  }
}
