import { CHANGES } from '../layer/schema'
import { RemoteNode } from '../sync/engine/RemoteNode'
import { LiveNews } from '../sync/protocol/LiveNews'
import { prepareContext } from '../sync/protocol/SyncContext'
import { receiveDeletions } from '../sync/pull/receiveDeletions'
import { receiveRows } from '../sync/pull/receiveRows'
import { UnsentChanges } from '../sync/pull/UnsentChanges'
import type { SyncedRecord } from '../sync/services/SyncableService'
import { vaultSyncableServices } from '../sync/services/vaultSyncableServices'
import { SyncProgressReporter } from '../sync/SyncProgressReporter'
import type { TestWindow } from './TestWindow'

let revision = 0

/** As a pull would bring them, to a device whose own changes are all sent. */
export async function receiveFromCloud(
  { controller: { context, vaultDatabases } }: TestWindow,
  vaultId: string,
  table: string,
  { rows = [], deletedIds = [] }: { rows?: SyncedRecord[]; deletedIds?: string[] },
): Promise<void> {
  const database = vaultDatabases.require(vaultId)
  const url = `cloud ${++revision}`
  const protocol = { tables: [table], slice: 500, sync() {} }
  const node = await RemoteNode.open(database, url, new Map([[url, protocol]]))
  await node.accept({ myRevision: Number(await database.table(CHANGES).highestKey()) })
  const services = vaultSyncableServices(context, vaultId)
  const service = services.find(({ tableName }) => tableName === table)!
  const reporter = new SyncProgressReporter(vaultId)
  const pull = {
    ...{ context, database, vaultId, services, sendReporter: reporter, loadReporter: reporter },
    syncContext: await prepareContext(node.context, [table]),
    applyIncoming: node.apply,
    news: new LiveNews(context, vaultId),
    signal: new AbortController().signal,
    givenUp: new Set<string>(),
    tooLarge: [],
    unsent: new UnsentChanges(database, node.row.id, [table]),
  }
  await receiveRows(
    pull,
    service,
    rows.map(row => ({ ...row, revision })),
  )
  await receiveDeletions(
    pull,
    service,
    deletedIds.map(id => ({ id, revision })),
  )
}
