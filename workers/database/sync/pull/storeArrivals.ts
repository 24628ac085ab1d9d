import { compact, groupBy, pick } from 'lodash-es'
import { isTooLargeToDraw } from '@/shared/pageHtml/isTooLargeToDraw'
import { ChangeType, type StoredDocument } from '@/shared/records'
import { byBirth } from '../../base/byBirth'
import { bodyOf, idsOf, pathOf } from '../../base/Fields'
import { OWED_WRITES } from '../../base/files/owedWrites'
import { wholeRecord, type Draft } from '../../base/records/Draft'
import { followSaves } from '../../base/records/commitDrafts'
import { writeDrafts } from '../../base/records/storeDrafts'
import { completeSettings, FROM_CLOUD } from '../../base/settings'
import type { WriteTransaction } from '../../layer/Transaction'
import type { IncomingChange } from '../changeSets/changes'
import { CLOUD_STATES, writeCloudStates, type CloudState } from '../protocol/cloudStates'
import { differingFields, isSealed } from '../services/recordFields'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Arrival, Pull } from './Arrival'
import { dayOf } from './mergeDailyDocs'

const settings = completeSettings({ updatedAt: false, clientId: FROM_CLOUD })

/**
 * Stores what a pull has decided for some records (`Arrival`). In one transaction it writes the records, the owed
 * writes of their files, a version of each text that is replaced, and which revision of the cloud they have. If the
 * application is killed, it has all of this or none, and the next pull brings the same rows again.
 */
export async function storeArrivals(pull: Pull, service: SyncableService, arrivals: Arrival[]): Promise<void> {
  const { vaultId } = pull
  const { indexedDB: repository, tableName: table } = service
  // The oldest first, since namesakes are numbered in this order.
  const changed = arrivals
    .filter(({ record, stored }) => record && record !== stored)
    .sort((a, b) => byBirth(a.record!, b.record!))
  const deleted = arrivals.flatMap(({ record, read }) => (!record && read ? read : []))
  const joined = groupBy(arrivals, ({ id, mergedIntoId }) => mergedIntoId ?? id)
  const drafts = changed.map(arrival => toDraft(pull, service, arrival, joined[arrival.id]!))

  await writeDrafts(repository, vaultId, drafts, settings, {
    seal: () => sealAgain(pull, service, changed, drafts.map(wholeRecord)),
    commit: rows => apply(rows),
  })

  async function apply(rows: SyncedRecord[]): Promise<void> {
    const versions = await createVersions(pull, service, arrivals)
    const changes: IncomingChange[] = [
      ...rows.map((row, index) => toChange(table, changed[index]!.read, row)),
      ...deleted.map(({ id }) => ({ type: ChangeType.DELETE, table, key: id })),
      ...versions.map(version => toChange('versions', null, version)),
    ]
    const states: CloudState[] = [
      ...arrivals.map(({ record, stored, row, state }) =>
        record ? state : { ...state, deletedState: (stored ?? row?.opened)?.updatedAt ?? state.deletedState },
      ),
      ...versions.map(({ id }) => ({ table: 'versions', key: id, revision: null, owed: [] })),
    ]

    const hasFiles = repository.shouldWrite(vaultId, settings)
    const removed = hasFiles && deleted.length > 0 ? await repository.listRemovable(vaultId, deleted) : []
    const written = drafts.filter(({ given }) => hasFiles && repository.shouldUpdateOnDevice(given))
    const tables = [CLOUD_STATES, ...repository.followingTables, ...(hasFiles ? [OWED_WRITES] : [])]
    const write = async (transaction: WriteTransaction) => {
      refuseIfOutdated(transaction, table, arrivals)
      // The page of a day that takes over the file of another one knows what that says.
      const takenOver = (path: string | null) => removed.find(read => dayOf(read) && pathOf(read) === path) ?? null
      const owing = [
        ...written.map(({ id, read, fields }) => ({ id, file: read ?? takenOver(pathOf(fields)) })),
        ...removed.map(file => ({ id: file.id, file })),
      ]
      const owed = await repository.files.readOwed(transaction, [...idsOf(written), ...idsOf(removed)])
      const owe = ({ id, file }: (typeof owing)[number]) =>
        repository.files.owe(transaction, vaultId, id, file, owed.get(file?.id ?? id))
      await Promise.all(owing.map(owe))
      await repository.followRemoval(transaction, vaultId, removed)
      await followSaves(
        repository,
        transaction,
        changed.map(({ read }, index) => [read, rows[index]!]),
      )
      await writeCloudStates(transaction, states)
    }
    await pull.applyIncoming(changes, { tables, write })
    if (hasFiles) repository.files.start(vaultId, idsOf([...written, ...deleted]), true)
  }
}

/**
 * Markdown from another device has the paths of that device, so it is made again for this one. What needs no other path
 * keeps its bytes: a program that mirrors the folders of both takes files that differ for a conflict.
 */
function toDraft(
  { vaultId }: Pull,
  { indexedDB: repository }: SyncableService,
  arrival: Arrival,
  joined: readonly Arrival[],
): Draft<SyncedRecord> {
  const { id, read, stored } = arrival
  const record = { ...arrival.record!, id }
  const hasFiles = repository.shouldWrite(vaultId, settings)
  const isWhole = !stored || (hasFiles && !stored.filepath)
  const given = { ...(isWhole ? record : pick(record, differingFields(stored, record))), id }

  // Converting a huge page would take a minute, and all others would wait.
  const isConverted = hasFiles && !isTooLargeToDraw(bodyOf(given, 'content'))
  const spelling = record.mdContent
  if (isConverted) record.mdContent = stored?.mdContent ?? record.mdContent
  record.mdContent ??= undefined
  given.mdContent = isConverted ? undefined : record.mdContent
  const cleared = Object.fromEntries(Object.keys(stored ?? {}).map(field => [field, undefined]))
  const texts = joined.flatMap(({ row, stored }) => [row?.opened, stored].map(page => bodyOf(page ?? {}, 'mdContent')))
  const joinedTexts = spelling ? undefined : compact(texts)
  return { id, read, stored, given, spelling, joinedTexts, fields: { ...cleared, ...record } }
}

/**
 * Encrypts the records where the vault wants it. An unchanged row keeps its encrypted text. One that came in the clear
 * is sent back encrypted.
 */
async function sealAgain(
  { vaultId }: Pull,
  service: SyncableService,
  arrivals: Arrival[],
  records: SyncedRecord[],
): Promise<SyncedRecord[]> {
  const { encryption } = service.indexedDB
  if (!vaultId || !(await encryption.shouldEncrypt(vaultId))) return records

  const taken = records.map((record, index) => {
    const { row } = arrivals[index]!
    // A row with a proof that is in the clear belongs to a published page, and stays so.
    if (row?.isProved && !isSealed(service, row.sealed) && !('sharingUuid' in record)) return record
    if (!row || !isSealed(service, row.sealed)) return null
    const changes = pick(record, differingFields(row.opened, record), row.movedBy ?? [])
    return encryption.hasEncryptableProperties(changes) ? null : { ...row.sealed, ...changes }
  })
  const open = records.filter((_record, index) => !taken[index])
  const sealed = (await encryption.encryptContentBulk(vaultId, open)).values()
  return arrivals.map(({ state }, index) => {
    const row = taken[index] ?? sealed.next().value!
    if (isSealed(service, row) && !state.isSealed) state.owed = [...(state.owed ?? []), 'encryptedData']
    return row
  })
}

async function createVersions(
  pull: Pull,
  { tableName }: SyncableService,
  arrivals: Arrival[],
): Promise<SyncedRecord[]> {
  const overwrittenPages = arrivals.flatMap(({ overwritten }) =>
    overwritten && bodyOf(overwritten, 'content') ? overwritten : [],
  )
  if (tableName !== 'documents' || overwrittenPages.length === 0) return []
  const { Versions } = pull.context.$deviceService
  // With a source of their own, since a device deletes only its own older versions.
  const versions = overwrittenPages.map(page => ({
    ...Versions.createVersion(pull.vaultId, page as unknown as StoredDocument),
    clientId: FROM_CLOUD,
  }))
  return Versions.encryption.encryptContentBulk(pull.vaultId, versions)
}

function toChange(table: string, read: SyncedRecord | null, row: SyncedRecord): IncomingChange {
  if (!read) return { type: ChangeType.CREATE, table, key: row.id, obj: row }
  const mods = Object.fromEntries(differingFields(read, row).map(field => [field, row[field]]))
  return { type: ChangeType.UPDATE, table, key: row.id, mods }
}

/** Another browser tab may have saved the record since it was read here. Then the pull is made again. */
function refuseIfOutdated({ changes }: WriteTransaction, tableName: string, arrivals: Arrival[]): void {
  const times = new Map(arrivals.map(({ id, read }) => [id, read?.updatedAt]))
  const outdated = changes.find(
    ({ table, key, oldObj }) => table === tableName && oldObj?.['updatedAt'] !== times.get(key),
  )
  if (outdated) throw new Error(`${tableName}/${outdated.key} was saved while its row of the cloud was applied`)
}
