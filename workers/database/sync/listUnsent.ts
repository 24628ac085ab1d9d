import { ChangeType } from '@/shared/records'
import type { SyncNode } from '../layer/changeLog/SyncNode'
import { recordKey } from './changeSets/readChangesSince'
import { listOwedStates } from './protocol/cloudStates'
import { tablesOf, type Synced } from './protocol/Session'
import { UnsentChanges } from './pull/UnsentChanges'
import { isNews } from './services/recordFields'

/** The tables with what people write. The others change by themselves or can be fetched again. */
const writtenTables = ['documents', 'projects', 'images', 'views', 'events']

/**
 * The records with a change that the cloud has not got, by `recordKey`. Before the first upload is over, all pages or all
 * images.
 */
export async function listUnsent(synced: Synced, node: SyncNode | null): Promise<Set<string>> {
  const { database, services } = synced
  const tables = tablesOf(synced)
  if (!node || node.myRevision < 0) {
    const table = tables.includes('images') ? 'images' : 'documents'
    const keys = (await database.table(table).listKeys()) as string[]
    return new Set(keys.map(key => recordKey({ table, key })))
  }

  const unsent = new Set((await listOwedStates(database, tables)).map(recordKey))
  for (const [key, { type, table, key: id, mods }] of await new UnsentChanges(database, node.id, tables).read()) {
    const service = services.find(({ tableName }) => tableName === table && writtenTables.includes(table))
    if (!service) continue
    const fields = Object.keys(mods ?? {}).filter(field => isNews(service, field))
    if (type === ChangeType.UPDATE && fields.length === 0) continue
    const obj = table === 'events' ? await service.indexedDB.table(database.name).get(id) : null
    if (table !== 'events' || (await service.filter?.({ type, key: id, obj, fields }))) unsent.add(key)
  }
  return unsent
}
