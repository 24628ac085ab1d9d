import type { BaseIndexedDB, Fields } from '../BaseIndexedDB'
import { concernsConverters, serializeForConverter } from '../feed/indexes'
import type { SaveSettings } from '../settings'
import { commitDrafts } from './commitDrafts'
import { wholeRecord, type Draft, type StoredFields } from './Draft'

/**
 * Names, converts and seals first, since a transaction ends at the first wait for anyone else; then one short
 * transaction looks again at what is stored. Answers the drafts that were refused.
 */
export async function storeDrafts<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  drafts: Draft[],
  settings: SaveSettings,
): Promise<Draft[]> {
  const newPaths: string[] = []
  try {
    await nameDrafts(repository, vaultId, drafts, settings, newPaths)
    indexForConverters(repository, vaultId, drafts)
    await convertDrafts(repository, vaultId, drafts)
    const rows = settings.encrypt ? await sealDrafts(repository, vaultId, drafts) : drafts.map(({ fields }) => fields)
    return await commitDrafts(repository, vaultId, drafts, rows, settings)
  } catch (error) {
    for (const path of newPaths) repository.paths(vaultId)?.release(path)
    throw error
  }
}

/** Links to the records resolve by their new names and paths, in their own text too. */
function indexForConverters<Row extends { id: string }>(
  { parserIndex: type, contentKey, context }: BaseIndexedDB<Row>,
  vaultId: string,
  drafts: Draft[],
): void {
  if (!type) return
  const entity = drafts
    .filter(({ stored, given }) => !stored || concernsConverters(Object.keys(given), contentKey))
    .map(draft => serializeForConverter(wholeRecord(draft), contentKey))
  if (entity.length === 0) return
  context.emit('utils', 'utils index entity', { vaultId, type, entity })
}

/** The paths that are reserved go into `newPaths`, also when others could not be chosen. */
async function nameDrafts<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  drafts: Draft[],
  settings: SaveSettings,
  newPaths: string[],
): Promise<void> {
  const vault = repository.vault(vaultId)
  if (!vault?.filepath) return

  await repository.paths(vaultId)?.ready()
  const name = async ({ given, stored, fields, keepsPath }: Draft) => {
    if (keepsPath) return
    const record = given as unknown as Fields<Row>
    const before = stored as unknown as Row | null
    if (!(await repository.shouldCreateFilepath(vaultId, record, before, settings))) return
    const path = await repository.createFilePath(before, record, settings.writeToDevice, vault)
    if (path && path !== stored?.filepath && path !== given.filepath) newPaths.push(path)
    if (path !== (stored?.filepath ?? null)) fields.filepath = path
  }
  const failure = (await Promise.allSettled(drafts.map(name))).find(({ status }) => status === 'rejected')
  if (failure) throw (failure as PromiseRejectedResult).reason
}

async function convertDrafts<Row extends { id: string }>(
  { shouldStoreLocally, contentKey, parser, entity: type }: BaseIndexedDB<Row>,
  vaultId: string,
  drafts: Draft[],
): Promise<void> {
  const hasNewBody = ({ given }: Draft) => Boolean(given[contentKey]) && given.mdContent === undefined
  const changed = shouldStoreLocally ? drafts.filter(hasNewBody) : []
  if (changed.length === 0) return

  const inputs = changed.map(draft => ({
    type,
    ...wholeRecord(draft),
    vaultId,
    content: String(draft.given[contentKey]),
  }))
  const texts = inputs.length === 1 ? [await parser.parse(inputs[0]!)] : await parser.parseBatch(vaultId, inputs)
  changed.forEach(({ fields }, index) => {
    if (texts[index] !== undefined) fields.mdContent = texts[index]
  })
}

async function sealDrafts<Row extends { id: string }>(
  { encryption }: BaseIndexedDB<Row>,
  vaultId: string,
  drafts: Draft[],
): Promise<StoredFields[]> {
  if (!(await encryption.shouldEncrypt(vaultId))) return drafts.map(({ fields }) => fields)
  for (const { fields, stored } of drafts) fields.encryptionKey = stored?.encryptionKey ?? fields.encryptionKey
  const [draft] = drafts
  if (drafts.length === 1 && draft) return [await encryption.encryptContent(vaultId, draft.fields, draft.stored)]
  return encryption.encryptContentBulk(vaultId, drafts.map(wholeRecord))
}
