import { chunk } from 'lodash-es'
import type { DatabaseWorkerEndpoint } from '@/bus/database/DatabaseWorkerEndpoint'
import { DatabaseOperation } from '@/shared/constants'

const AT_ONCE = 200

/** Stores those of the given records that the database does not have. They keep their `updatedAt`. */
export async function storeMissing(
  database: DatabaseWorkerEndpoint,
  table: string,
  vaultId: string,
  records: readonly { id: string }[],
): Promise<void> {
  const stored = new Set((await database.request(DatabaseOperation.LIST_IDS, table, vaultId)) as string[])
  const missing = records.filter(({ id }) => !stored.has(id))
  for (const entity of chunk(missing, AT_ONCE)) {
    await database.request(DatabaseOperation.SAVE_BULK, table, vaultId, { entity, meta: { updatedAt: false } })
  }
}
