import type { PageHtml, StoredDocument } from '@/shared/records'
import type { WorkerContext } from '../context'
import { readCloudStates } from '../sync/protocol/cloudStates'

/** By the ids of pages, the texts that they are known to have had: of their versions, made on any device, and the cloud's. */
export async function readFormerTexts(
  { $deviceService }: WorkerContext,
  vaultId: string,
  ids: string[],
): Promise<Map<string, PageHtml[]>> {
  const { Documents, Versions } = $deviceService
  const [versions, states] = await Promise.all([
    Versions.table(vaultId).listByIndex('entityId', ids),
    readCloudStates(Documents.database(vaultId), Documents.tableName, ids),
  ])
  const rows = [...states.values()].flatMap(({ row }) => (row ? [row as unknown as StoredDocument] : []))
  const texts = new Map<string, PageHtml[]>(ids.map(id => [id, []]))
  for (const { entityId, content } of await Versions.open(vaultId, versions))
    texts.get(entityId)?.push(content.content ?? '')
  for (const { id, content } of await Documents.open(vaultId, rows)) texts.get(id)?.push(content ?? '')
  return texts
}
