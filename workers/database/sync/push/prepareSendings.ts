import { pick } from 'lodash-es'
import type { ReturnedRow } from '@/shared/cloud/contract'
import { ChangeType } from '@/shared/records'
import { bodyOf } from '../../base/Fields'
import { isInCloud, readCloudStates, type CloudState } from '../protocol/cloudStates'
import type { Session } from '../protocol/Session'
import type { Edit } from '../services/readEdits'
import { filterOutProperties, isNews, keptRow } from '../services/recordFields'
import type { LocalChange, SyncableService, SyncedRecord } from '../services/SyncableService'
import { encryptChanges } from './encryptChanges'
import { refuseForSize } from './refuseForSize'

/** A change with the request that carries it. */
export interface Sending extends LocalChange {
  state: CloudState
  /** What was sent before this without an answer. It may reach the cloud only now. */
  formerlySent?: SyncedRecord
  /** What the cloud gets; of a deletion only the id. */
  body: SyncedRecord
  /** The body replaces the whole row. Always so for an encrypted one: no field may stay in the clear. */
  isWhole?: boolean
}

export interface Prepared {
  sendings: Sending[]
  /** States of records that need not be sent after all, or cannot be. */
  settled: CloudState[]
}

/** Records, in the order of their edits, and what is known of their rows in the cloud. */
interface Present {
  records: (SyncedRecord | null)[]
  states: Map<string, CloudState>
}

/**
 * Turns edits into requests. An edit only tells which fields of which record have changed. The values are read again
 * from the stored record, since a pull may have changed it in the meantime. Only what is not stored is given.
 */
export async function prepareSendings(
  session: Pick<Session, 'context' | 'database' | 'vaultId' | 'tooLarge'>,
  service: SyncableService,
  edits: Edit[],
  given?: Present,
): Promise<Prepared> {
  const { tableName: table } = service
  const keys = edits.map(({ key }) => key)
  const { records, states } = given ?? (await readForCloud(session, service, keys))

  const prepared: Prepared = { sendings: [], settled: [] }
  for (const [index, edit] of edits.entries()) {
    const state = states.get(edit.key) ?? { table, key: edit.key }
    const change = toLocalChange(service, edit, records[index] ?? null, state)
    const isSent = change && (await (service.filter?.(change) ?? true))
    if (isSent && change.isTooLarge) {
      await refuseForSize(session, service, change, state)
      prepared.settled.push({ ...state, owed: change.fields, isTooLarge: true })
    } else if (isSent) {
      const deletedState = change.obj ? undefined : (edit.base?.updatedAt ?? state.deletedState)
      prepared.sendings.push({ ...change, state: { ...state, deletedState }, body: { id: edit.key } })
    } else if (state.owed) prepared.settled.push({ ...state, owed: undefined })
  }

  const written = prepared.sendings.filter(({ type }) => type !== ChangeType.DELETE)
  const travelling = written.map(({ obj }) => filterOutProperties(service, obj!))
  for (const [index, record] of (await encryptChanges(session, service, travelling)).entries()) {
    const sending = written[index]!
    const isRowUnknown = service.keepsRows && !sending.state.row
    sending.isWhole = sending.type === ChangeType.CREATE || 'sealProof' in record || isRowUnknown
    sending.body = toBody(service, sending, record)
    const { isWhole, state, body } = sending
    const sentRow = keptRow(service, isWhole ? body : { ...state.row, ...body })
    sending.formerlySent = state.sentRow
    sending.state = { ...state, sentRow }
  }
  return prepared
}

/** The folders around these records that the cloud does not have yet. */
export async function listUnsentParents(
  { database }: Session,
  { parentField }: SyncableService,
  sendings: Sending[],
): Promise<string[]> {
  const ids = new Set(sendings.flatMap(({ obj }) => (obj && parentField && bodyOf(obj, parentField)) || []))
  if (ids.size === 0) return []
  const states = await readCloudStates(database, 'projects', [...ids])
  return [...ids].filter(id => !states.has(id))
}

async function readForCloud(
  { database }: Pick<Session, 'database'>,
  { tableName, indexedDB }: SyncableService,
  keys: string[],
): Promise<Present> {
  const [stored, states] = await Promise.all([
    database.table<SyncedRecord>(tableName).getMany(keys),
    readCloudStates(database, tableName, keys),
  ])
  const opened = (await indexedDB.openForCloud(stored.filter(record => record !== null))).values()
  return { records: stored.map(record => record && opened.next().value!), states }
}

function toLocalChange(
  service: SyncableService,
  { type, key, fields: edited }: Edit,
  obj: SyncedRecord | null,
  state: CloudState,
): LocalChange | null {
  if (!obj) {
    const isDeletion = (type === ChangeType.DELETE || state.owed) && (state.revision !== null || state.lost)
    return isDeletion ? { type: ChangeType.DELETE, key, obj, fields: [] } : null
  }
  // A record that is encrypted here only now can be encrypted in the cloud already.
  const news = edited.filter(field => field !== 'encryptionKey' || !state.isSealed)
  const touched = type === ChangeType.CREATE ? Object.keys(obj).filter(field => isNews(service, field)) : news
  const fields = [...new Set([...touched, ...(state.owed ?? [])])]
  // A lost record is sent also where the backup says the same: others may know only what it said in between.
  if (fields.length === 0 && !state.lost && (isInCloud(state) || !state.owed)) return null
  return {
    type: isInCloud(state) ? ChangeType.UPDATE : ChangeType.CREATE,
    key,
    obj,
    fields,
    isLost: Boolean(state.lost),
  }
}

/** An update names whole fields, with null for one that is gone. */
function toBody(
  service: SyncableService,
  { isWhole, fields, state, data }: Sending,
  record: SyncedRecord,
): SyncedRecord {
  const added = { ...(data && { data }), id: record.id, baseRevision: state.revision ?? null, ...toReturned(state) }
  if (isWhole) return { ...record, ...added }

  const following = ['updatedAt', ...(service.quietFields ?? [])].filter(field => field in record)
  const names = [...fields, ...following, ...(fields.includes('content') ? ['mdContent'] : [])]
  return { ...Object.fromEntries(names.map(field => [field, record[field] ?? null])), ...added }
}

/** Another device may have deleted since what this one sends back. Earlier backends refuse it without the other fields. */
function toReturned({ lost }: CloudState): { returned?: ReturnedRow } {
  return lost ? { returned: { ...pick(lost, 'revision', 'start'), isUnchanged: false } as ReturnedRow } : {}
}
