import { OWED_WRITES, placesOf, type OwedWrite } from '../base/files/owedWrites'
import type { VaultDatabase } from '../databases/VaultDatabase'

/**
 * Others have moved files that we have yet to write, move or remove ourselves: they will be found at their new places. False
 * when there are none.
 */
export function followOwedWrites(database: VaultDatabase, newPath: (path: string) => string): Promise<boolean> {
  const move = <Place extends { filepath?: string | null }>(place: Place): Place =>
    place.filepath ? { ...place, filepath: newPath(place.filepath) } : place

  return database.write([OWED_WRITES], {}, async transaction => {
    const table = transaction.table<OwedWrite>(OWED_WRITES)
    const left = (await table.list()).filter(owed => placesOf(owed).some(path => newPath(path) !== path))
    for (const owed of left) {
      const moved = { ...owed, onDisk: owed.onDisk && move(owed.onDisk), attempts: owed.attempts?.map(move) }
      database.paths.hold(owed.id, placesOf(moved))
      await table.put(moved)
    }
    return left.length > 0
  })
}
