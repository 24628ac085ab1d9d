import { idsOf, pathOf } from '../../base/Fields'
import { completeSettings } from '../../base/settings'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Pull } from './Arrival'
import { byBirth } from './byBirth'
import type { Twins } from './joinTwins'
import { readNames } from './readNames'

/** A page with its name and age. Of two that will be one, the older one's. */
interface Namesake {
  page: SyncedRecord
  /** Where the file of a stored page lies. */
  stored?: SyncedRecord
}

/**
 * Of pages with one name and place the oldest has "Trip.md", the next "Trip 1.md" and so on, on every device. If each gave
 * the plain name to its own page, a program that mirrors their folders would exchange the texts.
 *
 * So a page that is younger than an arriving one leaves it its name, and takes the next. Answers whether one did.
 */
export async function makeRoom(
  pull: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  twins: Twins,
): Promise<boolean> {
  const { vaultId, database } = pull
  const { indexedDB: repository, tableName } = service
  if (tableName !== 'documents' || !repository.shouldWrite(vaultId, completeSettings())) return false
  const known = new Set(idsOf(await database.table<SyncedRecord>(tableName).getExisting(idsOf(rows))))
  const namesOf = await readNames(pull, service)
  const arriving = new Map(rows.flatMap(row => (twins.get(row.id) ?? []).map(({ id }) => [id, row])))
  const holders = new Map<string, Namesake | undefined>()
  const readHolders = async (paths: string[]) => {
    for (const path of paths) holders.set(path, undefined)
    for (const stored of await repository.listByFilepath(vaultId, paths))
      holders.set(pathOf(stored)!, { page: elderOf(stored, arriving.get(stored.id)), stored })
  }

  const isNew = ({ id }: SyncedRecord) => !known.has(id) && !twins.has(id)
  const waiting: Namesake[] = rows.filter(isNew).map(page => ({ page }))
  await readHolders(waiting.flatMap(({ page }) => namesOf(page)?.next().value ?? []))
  const moves: { id: string; from: string | null; to: string }[] = []
  for (;;) {
    const next = waiting.sort((a, b) => byBirth(a.page, b.page)).shift()
    if (!next) break
    for (const path of namesOf(next.page) ?? []) {
      if (!holders.has(path)) await readHolders([path])
      const holder = holders.get(path)
      if (holder && byBirth(holder.page, next.page) < 0) continue
      holders.set(path, next)
      if (next.stored) moves.push({ id: next.stored.id, from: pathOf(next.stored), to: path })
      if (holder) waiting.push(holder)
      break
    }
  }
  // Another program may have put their files where the present ones still lie.
  const { formerPlaces } = pull.context.$deviceService.vaultDatabases.require(vaultId)
  if (moves.length > 0) for (const row of rows) formerPlaces.expect(row)
  // The youngest first: the next one goes to where it lies.
  for (const { id, from, to } of moves.reverse()) {
    await repository.saveBulk(vaultId, [{ id, filepath: to, movedFrom: [from] }], { updatedAt: false })
    await repository.files.settle(vaultId, [id])
  }
  return moves.length > 0
}

function elderOf(page: SyncedRecord, other = page): SyncedRecord {
  return byBirth(page, other) < 0 ? page : other
}
