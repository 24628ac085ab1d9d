import { publicationOf } from '@/shared/publication'
import type { Document, Folder } from '@/shared/records'
import type { SyncNode } from '../layer/changeLog/SyncNode'
import type { Database } from '../layer/Database'
import { recordKey } from './changeSets/readChangesSince'
import { readCloudStates } from './protocol/cloudStates'
import { UnsentChanges } from './pull/UnsentChanges'

/**
 * The address at which the cloud shows a page or a folder to strangers, as far as this device knows. What was published or
 * withdrawn here and is not sent yet changes nothing there.
 */
export async function readPublicAddress(
  database: Database,
  node: SyncNode | null,
  record: { table: string; key: string },
): Promise<string | null> {
  const { table, key } = record
  const state = (await readCloudStates(database, table, [key])).get(key)
  const revision = state?.revision
  // Earlier versions noted none. What has none is in the cloud as soon as the first upload is over.
  if (!node || revision === null || (revision === undefined && node.myRevision < 0)) return null
  if (state?.owed && state.row) return publicationOf(state.row as Partial<Document>)
  const unsent = (await new UnsentChanges(database, node.id, [table]).read()).get(recordKey(record))
  const known = unsent ? unsent.oldObj : await database.table<Document | Folder>(table).get(key)
  return publicationOf(known ?? {})
}
