import { OWED_WRITES, placesOf, type OwedWrite } from '../base/files/owedWrites'
import { oweLinks } from '../links/owedLinks'
import type { VaultPaths } from '../databases/VaultPaths'
import { UniqueValueTaken } from '../layer/errors'
import type { WriteTransaction } from '../layer/Transaction'

interface Placed {
  filepath?: string | null
}

/** Their records lie in the directories of folders. */
export const tablesInFolders = ['projects', 'documents', 'images']

/**
 * A directory takes along what lies in it: every path below the old one continues below the new one. Records that
 * belong to the folder and lie elsewhere, such as archived pages and those of days, stay where they are. Both paths
 * end with a separator.
 */
export async function moveWithFolder(
  transaction: WriteTransaction,
  paths: VaultPaths | null,
  from: string,
  to: string,
): Promise<void> {
  const isInside = ({ filepath }: Placed) => Boolean(filepath?.startsWith(from))
  const move = <Place extends Placed>(place: Place): Place =>
    isInside(place) ? { ...place, filepath: to + place.filepath!.slice(from.length) } : place

  for (const name of tablesInFolders) {
    const table = transaction.table<Placed & { id: string }>(name)
    const isIndexed = name !== 'images'
    const inside = isIndexed ? await table.listByPrefix('filepath', from) : (await table.list()).filter(isInside)
    // All at once: others wait for this transaction, and there can be thousands.
    const work = inside.map(async row => {
      const moved = move(row)
      // At once: whoever looks for a free name next finds nothing on the disk yet.
      paths?.reserve(moved.filepath!)
      await table.put(moved, row).catch(ignoreTakenPath)
    })
    await Promise.all(work)
    if (name !== 'projects') await Promise.all(inside.map(row => oweLinks(transaction, row.id, row.filepath!)))
  }

  const owedWrites = transaction.table<OwedWrite>(OWED_WRITES)
  for (const owed of await owedWrites.list()) {
    const { onDisk, attempts = [] } = owed
    if (![onDisk ?? {}, ...attempts].some(isInside)) continue
    const moved = { ...owed, onDisk: onDisk && move(onDisk), attempts: attempts.map(move) }
    paths?.hold(owed.id, placesOf(moved))
    await owedWrites.put(moved)
  }
}

/** Another record has the path; the next look at the folder finds out whose file it is. */
function ignoreTakenPath(error: unknown): void {
  if (!(error instanceof UniqueValueTaken)) throw error
}
