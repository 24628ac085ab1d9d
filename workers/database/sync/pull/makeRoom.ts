import { byBirth } from '../../base/byBirth'
import { idsOf, pathOf } from '../../base/Fields'
import { completeSettings } from '../../base/settings'
import type { SyncableService, SyncedRecord } from '../services/SyncableService'
import type { Pull } from './Arrival'
import type { Twins } from './findTwins'
import { readNames } from './readNames'

/** A page that has to find its name. Of two that will be one, it is the older one. */
interface Namesake {
  page: SyncedRecord
  /** Where the file of a stored page lies. */
  stored?: SyncedRecord
}

/**
 * Gives each of several pages with one name and place the same file on every device: "Trip.md", "Trip 1.md" and so on. If
 * each device gave the plain name to its own page, a program that mirrors their folders would exchange the texts.
 *
 * A page has the number of its file in the cloud. Where two devices gave one name to different pages before they heard of
 * each other, the oldest keeps it. So a page here may have to take the next name before the rows are stored. Answers
 * whether one had to.
 */
export async function makeRoom(
  pull: Pull,
  service: SyncableService,
  rows: SyncedRecord[],
  twins: Twins,
): Promise<boolean> {
  const { vaultId } = pull
  const { indexedDB: repository } = service
  if (!repository.shouldWrite(vaultId, completeSettings())) return false
  const namesOf = await readNames(pull, service)
  const wantedPathOf = (page: SyncedRecord) => namesOf(page)?.next().value
  const known = new Map((await repository.listByIds(vaultId, idsOf(rows))).map(page => [page.id, page]))
  // What was deleted here, and comes back, has to find its name like a new page.
  const isComing = (row: SyncedRecord) =>
    !twins.has(row.id) && (!known.has(row.id) || wantedPathOf(row) !== wantedPathOf(known.get(row.id)!))
  const waiting = rows.filter(isComing).map((page): Namesake => ({ page }))
  const wantedPaths = waiting.flatMap(({ page }) => wantedPathOf(page) ?? [])
  if (wantedPaths.length === 0) return false

  const comingIds = new Set(waiting.map(({ page }) => page.id))
  const arriving = new Map(rows.map(row => [twins.get(row.id), row]))
  const holders = new Map<string, Namesake | undefined>()
  const readHolders = async (paths: string[]) => {
    // The file of a page that has another name by now may still lie there.
    await repository.files.settleAt(vaultId, paths)
    for (const path of paths) holders.set(path, undefined)
    for (const stored of await repository.listByFilepath(vaultId, paths))
      holders.set(pathOf(stored)!, { page: elderOf(stored, arriving.get(stored.id)), stored })
  }
  await readHolders(wantedPaths)

  const moves: { id: string; from: string | null; to: string }[] = []
  for (;;) {
    const next = waiting.sort((a, b) => byBirth(a.page, b.page)).shift()
    if (!next) break
    const wantedPath = wantedPathOf(next.page)
    for (const path of namesOf(next.page) ?? []) {
      if (!holders.has(path)) await readHolders([path])
      const holder = holders.get(path)
      // One that is coming, too, still lies there.
      const isItself = holder?.stored?.id === next.page.id
      if (holder?.stored && !isItself && comingIds.has(holder.stored.id)) continue
      // For its other names nobody has to leave. Else each page would push on the next one, on every device.
      const isLeft = holder && path === wantedPath && byBirth(holder.page, next.page) > 0
      if (holder && !isItself && !isLeft) continue
      holders.set(path, next)
      if (next.stored) moves.push({ id: next.stored.id, from: pathOf(next.stored), to: path })
      if (holder && !isItself) waiting.push(holder)
      break
    }
  }
  // The last first: the one before goes to where it lies.
  for (const { id, from, to } of moves.reverse()) {
    // The one before may have stayed, since somebody has just moved it.
    if ((await repository.listByFilepath(vaultId, [to])).length > 0) continue
    await repository.saveBulk(vaultId, [{ id, filepath: to, movedFrom: [from] }], { updatedAt: false })
    await repository.files.settle(vaultId, [id])
  }
  return moves.length > 0
}

function elderOf(page: SyncedRecord, other = page): SyncedRecord {
  return byBirth(page, other) < 0 ? page : other
}
