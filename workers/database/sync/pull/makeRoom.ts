import { idsOf, pathOf } from '../../base/Fields'
import { completeSettings } from '../../base/settings'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import { readHeld, type Held, type Pull } from './Arrival'
import { byBirth } from './byBirth'
import type { Twins } from './joinTwins'
import { readNames } from './readNames'

/** A page that has to find its name. Of two that will be one, it is the older one. */
interface Namesake {
  page: SyncedRecord
  /** Those with a lower one choose first, and of one rank the oldest. */
  rank: number
  /** Where the file of a stored page lies. */
  stored?: SyncedRecord
}

const placeFields = ['title', 'projectId', 'archived']

/**
 * Gives each of several pages with one name and place the same file on every device: "Trip.md", "Trip 1.md" and so on. If
 * each device gave the plain name to its own page, a program that mirrors their folders would exchange the texts.
 *
 * Of new pages the oldest chooses first. A page that is renamed or moved leaves the others their names, but for those that
 * have got theirs here and not yet in the cloud. So a page here may have to take the next name before the rows are stored.
 * Answers whether one had to. The rows are either all new here, or all known.
 */
export async function makeRoom(
  pull: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  twins: Twins,
): Promise<boolean> {
  const { vaultId } = pull
  const { indexedDB: repository, tableName } = service
  if (tableName !== 'documents' || !repository.shouldWrite(vaultId, completeSettings())) return false
  const namesOf = await readNames(pull, service)
  const plainPathOf = (page: SyncedRecord) => namesOf(page)?.next().value
  const known = new Map((await repository.listByIds(vaultId, idsOf(rows))).map(page => [page.id, page]))
  const areNew = known.size === 0
  const isComing = (row: SyncedRecord) =>
    !twins.has(row.id) && (areNew || plainPathOf(row) !== plainPathOf(known.get(row.id) ?? row))
  const waiting = rows.filter(isComing).map((page): Namesake => ({ page, rank: areNew ? 0 : 1 }))
  const plainPaths = waiting.flatMap(({ page }) => plainPathOf(page) ?? [])
  if (plainPaths.length === 0) return false

  const arriving = new Map(rows.flatMap(row => (twins.get(row.id) ?? []).map(({ id }) => [id, row])))
  const holders = new Map<string, Namesake | undefined>()
  const readHolders = async (paths: string[]) => {
    for (const path of paths) holders.set(path, undefined)
    const found = await repository.listByFilepath(vaultId, paths)
    for (const held of await readHeld(pull, service, idsOf(found))) {
      const { stored } = held
      const rank = !isPlaceSent(held) && !(areNew && isNeverSent(held)) ? 2 : 0
      if (stored) holders.set(pathOf(stored)!, { page: elderOf(stored, arriving.get(stored.id)), rank, stored })
    }
  }
  await repository.files.settleAt(vaultId, plainPaths)
  await readHolders(plainPaths)

  const moves: { id: string; from: string | null; to: string }[] = []
  for (;;) {
    const next = waiting.sort(inTurn).shift()
    if (!next) break
    for (const path of namesOf(next.page) ?? []) {
      if (!holders.has(path)) await readHolders([path])
      const holder = holders.get(path)
      if (holder && inTurn(holder, next) < 0) continue
      holders.set(path, next)
      if (next.stored) moves.push({ id: next.stored.id, from: pathOf(next.stored), to: path })
      if (holder) waiting.push(holder)
      break
    }
  }
  // The last first: the one before goes to where it lies.
  for (const { id, from, to } of moves.reverse()) {
    await repository.saveBulk(vaultId, [{ id, filepath: to, movedFrom: [from] }], { updatedAt: false })
    await repository.files.settle(vaultId, [id])
  }
  return moves.length > 0
}

function inTurn(a: Namesake, b: Namesake): number {
  return a.rank - b.rank || byBirth(a.page, b.page)
}

function isNeverSent({ state }: Held): boolean {
  return typeof state.revision !== 'number'
}

function isPlaceSent(held: Held): boolean {
  const unsent = [...(held.edit?.fields ?? []), ...(held.state.owed ?? [])]
  return !isNeverSent(held) && !placeFields.some(field => unsent.includes(field))
}

function elderOf(page: SyncedRecord, other = page): SyncedRecord {
  return byBirth(page, other) < 0 ? page : other
}
