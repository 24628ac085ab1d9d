import { OWED_WRITES, placesOf, withoutPlaces, type OwedWrite } from '../base/files/owedWrites'
import type { VaultDatabase } from '../databases/VaultDatabase'

const PAGES = 'documents'

/**
 * Other programs may move a file that the application was about to write, move or delete. This corrects its path in the
 * owed write, so that the file is found. False when no such file was moved.
 */
export async function followOwedWrites(database: VaultDatabase, newPath: (path: string) => string): Promise<boolean> {
  const isLeft = (owed: OwedWrite) => placesOf(owed).some(path => newPath(path) !== path)
  if (!(await database.table<OwedWrite>(OWED_WRITES).list()).some(isLeft)) return false

  const move = <File extends { filepath?: string | null }>(file: File): File =>
    file.filepath ? { ...file, filepath: newPath(file.filepath) } : file
  return database.write([OWED_WRITES, PAGES], {}, async transaction => {
    const table = transaction.table<OwedWrite>(OWED_WRITES)
    const left = (await table.list()).filter(isLeft)
    const pages = (await transaction.table(PAGES).listIndexed('filepath')).map(({ value, key }) => ({
      id: key,
      filepath: newPath(value as string),
    }))
    for (const owed of left) {
      const followed = { ...owed, onDisk: owed.onDisk && move(owed.onDisk), attempts: owed.attempts?.map(move) }
      // The moved file may have been imported as a new page already. Then it belongs to that one.
      const isTaken = (path: string) => pages.some(({ id, filepath }) => id !== owed.recordId && filepath === path)
      const moved = owed.table === PAGES ? withoutPlaces(followed, isTaken) : followed
      database.paths.hold(owed.id, placesOf(moved))
      await table.put(moved)
    }
    return left.length > 0
  })
}
