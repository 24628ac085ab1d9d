import type { ReadTransaction } from '../../layer/Transaction'
import type { BaseIndexedDB } from '../BaseIndexedDB'
import { pathOf, type CommonFields } from '../Fields'
import { OWED_WRITES, placesOf, withoutPlaces, type OwedWrite } from './owedWrites'

/**
 * Others may have moved a file that is to be moved or removed here, and another one into its place, which belongs to the
 * record that it was read into. These are such places, by the ids of the owed writes.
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
  if (paths.size === 0 || !repository.database(vaultId).hasIndex(tableName, 'filepath')) return new Map()
  const holders = await transaction.table<CommonFields>(tableName).listByIndex('filepath', [...paths])
  const held = new Set(holders.map(pathOf))
  const taken = left.map((places, index) => [owed[index]!.id, places.filter(path => held.has(path))] as const)
  return new Map(taken.filter(([, places]) => places.length > 0))
}

/** For good: when that record moves on, with its file, nothing must follow it there. */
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
