import type { ReadTransaction } from '../../layer/Transaction'
import type { BaseIndexedDB } from '../BaseIndexedDB'
import { pathOf, type CommonFields } from '../Fields'
import { OWED_WRITES, placesOf, withoutPlaces, type OwedWrite } from './owedWrites'

/**
 * Paths at which a file was to be moved or removed, but another record's file lies there now. Example: "A.md" is to be
 * deleted here, while another program has renamed it and saved a different "A.md". That one must stay. By the ids of
 * the owed writes.
 */
type TakenPlaces = ReadonlyMap<string, readonly string[]>
type FiledTable = Pick<BaseIndexedDB<{ id: string }>, 'tableName' | 'database' | 'paths'>

export async function findTakenPlaces(
  repository: FiledTable,
  transaction: ReadTransaction,
  vaultId: string,
  owed: OwedWrite[],
  stored: (CommonFields | null)[],
): Promise<TakenPlaces> {
  const { tableName } = repository
  const left = owed.map((row, index) => placesOf(row).filter(path => path !== pathOf(stored[index] ?? null)))
  const paths = new Set(left.flat())
  if (paths.size === 0) return new Map()
  const table = transaction.table<CommonFields>(tableName)
  const isIndexed = repository.database(vaultId).hasIndex(tableName, 'filepath')
  const held = new Set((await (isIndexed ? table.listByIndex('filepath', [...paths]) : table.list())).map(pathOf))
  const taken = left.map((places, index) => [owed[index]!.id, places.filter(path => held.has(path))] as const)
  return new Map(taken.filter(([, places]) => places.length > 0))
}

/** Stored, because the other record may move away later, and its old path must not be touched even then. */
export function giveUpPlaces(repository: FiledTable, vaultId: string, taken: TakenPlaces): Promise<void> {
  return repository.database(vaultId).write([OWED_WRITES], {}, async transaction => {
    const table = transaction.table<OwedWrite>(OWED_WRITES)
    for (const owed of await table.getExisting([...taken.keys()])) {
      const left = withoutTaken(owed, taken)
      repository.paths(vaultId)?.hold(left.id, placesOf(left))
      await table.put(left)
    }
  })
}

export function withoutTaken(owed: OwedWrite, taken: TakenPlaces): OwedWrite {
  const places = taken.get(owed.id)
  return places ? withoutPlaces(owed, path => places.includes(path)) : owed
}
