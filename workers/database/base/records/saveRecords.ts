import { UniqueValueTaken } from '../../layer/errors'
import type { BaseIndexedDB, Fields } from '../BaseIndexedDB'
import type { SaveSettings } from '../settings'
import { definedFields, draftRecords, wholeRecord, type Draft, type StoredFields } from './Draft'
import { storeDrafts } from './storeDrafts'

/** How often a record starts over when its file name is taken, or when it changes under the save. */
const ATTEMPTS = 5

/** Answers the whole records in the order given. */
export async function saveRecords<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  records: StoredFields[],
  settings: SaveSettings,
): Promise<Row[]> {
  const given = new Map<string, StoredFields>()
  for (const record of records) given.set(record.id, { ...given.get(record.id), ...record })

  let isUnchecked = settings.areNew
  const saved = await storeInTurn(repository, vaultId, [...given.keys()], settings, ids => {
    const waiting = ids.map(id => given.get(id)!)
    const drafts = draftRecords(repository, vaultId, waiting, isUnchecked)
    // What is refused may be stored after all.
    isUnchecked = false
    return drafts
  })
  return records.map(({ id }) => saved.get(id) as unknown as Row)
}

/** A file that is read again under a new id belongs to the record that has it. */
export async function takeIdsOfPaths<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  given: Fields<Row>[],
): Promise<StoredFields[]> {
  const records = given.map(definedFields)
  const paths = repository.paths(vaultId)
  await paths?.ready()
  const known = records.flatMap(({ filepath }) => (filepath && paths?.has(filepath) ? filepath : []))
  if (known.length === 0) return records

  const holders = (await repository.listByFilepath(vaultId, known)) as unknown as StoredFields[]
  const idByPath = new Map(holders.map(({ id, filepath }) => [filepath, id]))
  return records.map(record => ({ ...record, id: idByPath.get(record.filepath) ?? record.id }))
}

/**
 * Drafts and stores the records while nobody else works on them. One that is refused is tried again with the next free
 * name; it does not throw out the others. Answers what was stored, by id.
 */
export async function storeInTurn<Row extends { id: string }>(
  repository: BaseIndexedDB<Row>,
  vaultId: string,
  ids: string[],
  settings: SaveSettings,
  draft: (ids: string[]) => Promise<Draft[]>,
): Promise<Map<string, StoredFields>> {
  const saved = new Map<string, StoredFields>()
  await repository.inTurn(vaultId, ids, async () => {
    let waiting = ids
    for (let attempt = 1; waiting.length > 0; attempt++) {
      const drafts = await draft(waiting)
      const refused = new Set(await storeDrafts(repository, vaultId, drafts, settings))
      for (const stored of drafts) if (!refused.has(stored)) saved.set(stored.id, wholeRecord(stored))
      waiting = [...refused].map(({ id }) => id)
      if (waiting.length > 0 && attempt === ATTEMPTS) {
        throw new UniqueValueTaken(repository.tableName, waiting.join(', '), undefined)
      }
    }
  })
  return saved
}
