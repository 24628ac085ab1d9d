import { ChangeType } from '@/shared/records'
import type { Fields } from '../../layer/changeLog/recordedChanges'
import type { SyncNode, UploadState } from '../../layer/changeLog/SyncNode'
import type { Database } from '../../layer/Database'
import { CHANGES, isObserved } from '../../layer/schema'
import type { OutgoingChange, Reading } from './changes'
import { readChangesSince } from './readChangesSince'

/** The next slice of what an endpoint has not accepted; one that has nothing yet gets the whole database first. */
export async function readLocalChanges(database: Database, node: SyncNode, limit: number): Promise<Reading> {
  if (node.myRevision >= 0) return readLog(database, node, node.myRevision, limit)
  const state = node.dbUploadState
  if (!state) return { changes: [], position: {} }
  return readUpload(database, node, state, limit)
}

export function observedTables(database: Database): string[] {
  return Object.keys(database.schema.tables).filter(isObserved)
}

export async function startUpload(database: Database): Promise<UploadState | null> {
  const [currentTable, ...tablesToUpload] = observedTables(database)
  if (!currentTable) return null
  const localBaseRevision = Number(await database.table(CHANGES).highestKey())
  return { tablesToUpload, currentTable, currentKey: null, localBaseRevision }
}

async function readUpload(database: Database, node: SyncNode, from: UploadState, limit: number): Promise<Reading> {
  const created: OutgoingChange[] = []
  let state = from
  for (;;) {
    const { currentTable: table, currentKey, tablesToUpload } = state
    const room = limit - created.length
    // One more tells whether the table is done.
    const page = { after: currentKey, limit: room === Infinity ? undefined : room + 1 }
    const records = await database.table<Fields & { id: string }>(table).list(page)
    const taken = records.slice(0, room)
    for (const obj of taken) created.push({ type: ChangeType.CREATE, table, key: obj.id, obj })
    if (records.length > room) {
      const dbUploadState = { ...state, currentKey: taken.at(-1)?.id ?? currentKey }
      return { changes: created, position: { dbUploadState } }
    }
    const [next, ...others] = tablesToUpload
    if (!next) break
    state = { ...state, currentTable: next, currentKey: null, tablesToUpload: others }
  }

  const since = await readLog(database, node, state.localBaseRevision, limit - created.length)
  return { ...since, changes: [...created, ...since.changes], position: { ...since.position, dbUploadState: null } }
}

function readLog(database: Database, node: SyncNode, after: number, limit: number): Promise<Reading> {
  return database.read([CHANGES, ...observedTables(database)], async transaction => {
    const { changes, lastRevision } = await readChangesSince(transaction, { after, limit, nodeId: node.id })
    // The log keeps only the keys of new records. One that is gone by now has its deletion further on.
    const filled = await Promise.all(
      [...changes.values()].map(async change => {
        if (change.type !== ChangeType.CREATE) return [change]
        const obj = await transaction.table<Fields>(change.table).get(change.key)
        return obj ? [{ ...change, obj }] : []
      }),
    )
    return { changes: filled.flat(), position: { myRevision: lastRevision } }
  })
}
