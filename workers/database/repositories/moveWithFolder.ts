import { OWED_WRITES, placesOf, type OwedWrite } from '../base/files/owedWrites'
import { oweLinks } from '../links/owedLinks'
import type { VaultPaths } from '../base/files/VaultPaths'
import { UniqueValueTaken } from '../layer/errors'
import type { WriteTransaction } from '../layer/Transaction'

interface WithPath {
  filepath?: string | null
}

/** The tables whose records have files in the directories of folders. */
export const tablesInFolders = ['projects', 'documents', 'images']

/**
 * A directory was renamed or moved, and this gives all records inside their new paths: with "F/" to "G/", "F/a.md"
 * becomes "G/a.md". Records that belong to the folder and lie elsewhere, such as archived pages and those of days, stay
 * where they are. Both paths end with a separator.
 */
export async function moveWithFolder(
  transaction: WriteTransaction,
  paths: VaultPaths | null,
  from: string,
  to: string,
  tables = tablesInFolders,
): Promise<void> {
  const isInside = ({ filepath }: WithPath) => Boolean(filepath?.startsWith(from))
  const move = <File extends WithPath>(file: File): File =>
    isInside(file) ? { ...file, filepath: to + file.filepath!.slice(from.length) } : file

  for (const name of tables) {
    const table = transaction.table<WithPath & { id: string }>(name)
    const isIndexed = name !== 'images'
    const inside = isIndexed ? await table.listByPrefix('filepath', from) : (await table.list()).filter(isInside)
    // Side by side, because there can be thousands and other work waits for this transaction.
    const work = inside.map(async row => {
      const moved = move(row)
      // Reserved before the directory moves on the disk. Until then, the path would look free there.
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

/** Another record has the path. The next comparison of the folder finds out whose file it is. */
function ignoreTakenPath(error: unknown): void {
  if (!(error instanceof UniqueValueTaken)) throw error
}
