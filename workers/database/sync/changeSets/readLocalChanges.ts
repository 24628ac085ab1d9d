import { ChangeType } from '@/shared/records'
import type { Fields } from '../../layer/changeLog/recordedChanges'
import type { SyncNode, UploadState } from '../../layer/changeLog/SyncNode'
import type { Database } from '../../layer/Database'
import { CHANGES, isObserved } from '../../layer/schema'
import type { ISyncProtocol } from '../engine/ISyncProtocol'
import type { OutgoingChange, Reading } from './changes'
import { readChangesSince } from './readChangesSince'

type Wanted = Pick<ISyncProtocol, 'tables' | 'slice'>

/** The next slice of what an endpoint has not accepted; one that has nothing yet gets the whole database first. */
export async function readLocalChanges(database: Database, node: SyncNode, wanted: Wanted): Promise<Reading> {
  if (node.myRevision >= 0) return readLog(database, node.myRevision, wanted)
  const state = node.dbUploadState
  if (!state) return { changes: [], position: {} }
  return readUpload(database, state, wanted)
}

export function observedTables(database: Database): string[] {
  return Object.keys(database.schema.tables).filter(isObserved)
}

export async function startUpload(database: Database, tables: readonly string[]): Promise<UploadState | null> {
  const [currentTable, ...tablesToUpload] = tables
  if (!currentTable) return null
  const localBaseRevision = Number(await database.table(CHANGES).highestKey())
  return { tablesToUpload, currentTable, currentKey: null, localBaseRevision }
}

async function readUpload(database: Database, from: UploadState, { tables, slice }: Wanted): Promise<Reading> {
  const created: OutgoingChange[] = []
  let state = from
  for (;;) {
    const { currentTable: table, currentKey, tablesToUpload } = state
    const room = slice - created.length
    // One more tells whether the table is done.
    const page = { after: currentKey, limit: room === Infinity ? undefined : room + 1 }
    // An upload that was begun by an earlier version includes the tables of all channels.
    const isWanted = tables.includes(table)
    const keys = isWanted ? ((await database.table(table).listKeys(page)) as string[]) : []
    const taken = keys.slice(0, room)
    for (const key of taken) created.push({ type: ChangeType.CREATE, table, key })
    if (keys.length > room) {
      const dbUploadState = { ...state, currentKey: taken.at(-1) ?? currentKey }
      return { changes: created, position: { dbUploadState } }
    }
    const [next, ...others] = tablesToUpload
    if (!next) break
    state = { ...state, currentTable: next, currentKey: null, tablesToUpload: others }
  }

  const since = await readLog(database, state.localBaseRevision, { tables, slice: slice - created.length })
  return { ...since, changes: [...created, ...since.changes], position: { ...since.position, dbUploadState: null } }
}

function readLog(database: Database, after: number, { tables, slice }: Wanted): Promise<Reading> {
  return database.read([CHANGES, ...tables], async transaction => {
    const { changes, lastRevision } = await readChangesSince(transaction, { after, limit: slice, tables })
    // The log holds only the keys of new records, so they are read here. One that was deleted since has an entry
    // further on.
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
