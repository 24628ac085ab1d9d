import type { IndexedRecord } from '@/shared/bus/requests/utils'
import { ChangeType, type ChangeRecord } from '@/shared/records'
import type { BaseIndexedDB } from '../BaseIndexedDB'
import type { StoredFields } from '../records/Draft'

type Change = ChangeRecord<StoredFields>

/** Whether the record is there after the change, and something of it is new. */
function hasNews({ type, mods }: Change): boolean {
  return type === ChangeType.CREATE || (type === ChangeType.UPDATE && Boolean(mods))
}

/** The record as the indexes read it: the markdown stands in the place of the body. */
export function withMarkdownBody(record: StoredFields, contentKey: string): StoredFields {
  const { mdContent, ...fields } = record
  return contentKey ? { ...fields, [contentKey]: mdContent ?? record[contentKey] } : fields
}

/** They know records by name and path, so a new text alone is no news for them. */
export function concernsConverters(fields: readonly string[], contentKey: string): boolean {
  const unseen = ['id', contentKey, 'mdContent', 'updatedAt']
  return fields.some(field => !unseen.includes(field))
}

/** The record as the converters know it: they resolve links by path and title and need no text. */
export function serializeForConverter(record: StoredFields, contentKey: string): IndexedRecord {
  const { [contentKey]: _body, mdContent: _markdown, ...fields } = record
  return { ...fields, id: record.id ?? '', filepath: record.filepath ?? '', vaultId: record.vaultId ?? '' }
}

export function indexEntity<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  change: Change,
): void {
  const { searchIndex: index, contentKey, searchBatch } = repository
  if (!index) return
  if (change.type === ChangeType.DELETE) {
    return searchBatch.remove({ vaultId, index, entity: { id: change.key, vaultId } })
  }
  if (!change.obj || !hasNews(change) || !repository.indexChange(change as unknown as ChangeRecord<Row>)) return
  searchBatch.index({ vaultId, index, entity: withMarkdownBody(change.obj, contentKey) })
}

/** Only vaults in the cloud, and only where the user lets the assistant read them. */
export async function indexEntityInVector<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  change: Change,
): Promise<void> {
  const { vectorIndex: index, contentKey, context } = repository
  if (!index || repository.vault(vaultId)?.type === 'local') return
  const options = await context.$deviceService.LocalConfig.retrieve(vaultId, 'assistantOptions')
  if (options?.xRay !== true) return

  if (change.type === ChangeType.DELETE) {
    return context.emit('assistant', 'assistant vector remove', { vaultId, index, entity: { id: change.key, vaultId } })
  }
  if (!change.obj || !hasNews(change)) return
  const entity = withMarkdownBody(change.obj, contentKey)
  context.emit('assistant', 'assistant vector index', { vaultId, index, entity })
}

export function indexEntityConversion<Row extends { id: string }>(
  { parserIndex: type, contentKey, context }: BaseIndexedDB<Row>,
  vaultId: string,
  change: Change,
): void {
  if (!type) return
  if (change.type === ChangeType.DELETE) {
    const entity = [serializeForConverter(change.oldObj ?? { id: change.key }, contentKey)]
    return context.emit('utils', 'utils remove entity', { vaultId, type, entity })
  }
  // Records made on this device were told when they were saved, all of them at once.
  const isNews =
    change.type === ChangeType.CREATE
      ? typeof change.source === 'number'
      : concernsConverters(Object.keys(change.mods ?? {}), contentKey)
  if (!change.obj || !isNews) return
  const entity = [serializeForConverter(change.obj, contentKey)]
  context.emit('utils', 'utils index entity', { vaultId, type, entity })
}

/** Fills the indexes with what is stored, page by page. */
export async function initialIndex<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
): Promise<void> {
  const { searchIndex, vectorIndex, parserIndex, contentKey, context } = repository
  const vault = repository.vault(vaultId)
  if (!vault || !(searchIndex || vectorIndex || parserIndex)) return

  const { idleTime } = context.$deviceService
  await idleTime.come()
  // Not by `listPaginated`, which leaves out the events of other calendars and folders that hang nowhere.
  for (let cursor: string | null = null; ;) {
    const page = await repository.list(vaultId, undefined, undefined, cursor)
    if (page.length === 0) return
    cursor = page.at(-1)!.id
    repository.initialPostprocess(vaultId, page)
    const records = page as unknown as StoredFields[]
    if (parserIndex && vault.filepath) {
      const entity = records.map(record => serializeForConverter(record, contentKey))
      context.emit('utils', 'utils index entity', { vaultId, type: parserIndex, entity })
    }
    if (searchIndex) {
      const entity = repository.initialIndexFilter(records.map(record => withMarkdownBody(record, contentKey)) as never)
      context.emit('searchService', 'search initial index', { index: searchIndex, entity: entity })
    }
    await idleTime.come()
  }
}
