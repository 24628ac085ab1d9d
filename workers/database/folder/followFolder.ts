import { maxBy } from 'lodash-es'
import { TOLD_TO_ALL, type Vault } from '@/shared/records'
import { OWED_WRITES, type OwedWrite } from '../base/files/owedWrites'
import { pathOf, type CommonFields } from '../base/Fields'
import type { WorkerContext } from '../context'
import { TABLES_WITH_FILES } from '../databases/vaultSchema'
import { moveWithFolder } from '../repositories/moveWithFolder'
import { DeviceLoader } from './DeviceLoader'
import { noteMove, readMove, type FolderMove } from './lastComparison'
import { readStoredFiles } from './StoredFiles'

/** Milliseconds. Some disks keep the time of a file no more exactly. */
const ROUNDING = 2000

interface FileState extends Pick<CommonFields, 'filepath' | 'updatedAt'> {
  /** When others took it away. */
  since?: number
}

/** The folder of this vault is missing. If it is the one at this place, the vault goes there. Otherwise the answer is false. */
export async function followFolder(context: WorkerContext, vaultId: string, to: string): Promise<boolean> {
  const stored = await context.$deviceService.Vaults.retrieve('', vaultId)
  const from = stored && (await finishFollowing(context, stored)).filepath
  if (!from || from === to) return from === to
  if (!(await isMoved(context, vaultId, { from, to }))) return false
  await goAlong(context, vaultId, { from, to })
  return true
}

/** At a start: goes on where velnor ended while the vault went along. */
export async function finishFollowing(context: WorkerContext, vault: Vault): Promise<Vault> {
  const move = await readMove(context.$deviceService.vaultDatabases.require(vault.id))
  return move && move.from === vault.filepath ? goAlong(context, vault.id, move) : vault
}

/**
 * The records go first. The other way round, a start after a crash would miss their files at the new place, and delete the
 * pages.
 */
function goAlong(context: WorkerContext, vaultId: string, move: FolderMove): Promise<Vault> {
  const { Vaults, vaults, vaultDatabases } = context.$deviceService
  const database = vaultDatabases.require(vaultId)
  const { sep } = context.$config
  const [from, to] = [move.from + sep, move.to + sep]
  // What is being saved has its old path, and is stored before. What comes later gets a new one.
  return database.places.alone(async () => {
    await database.write([...TABLES_WITH_FILES, OWED_WRITES], { source: 'device' }, async transaction => {
      await noteMove(transaction, move)
      await moveWithFolder(transaction, database.paths, from, to, TABLES_WITH_FILES)
    })
    await database.pathHistory.moveFolder(from, to)
    const vault = await Vaults.save('', { id: vaultId, filepath: move.to }, { clientId: TOLD_TO_ALL })
    vaults.register(vault)
    return vault
  })
}

/**
 * Whether most pages lie there with the time of their last write, among them the one that was written last, and none is
 * older. In a copy from before that one is older or missing, and so it is where a template was copied once more.
 */
async function isMoved(context: WorkerContext, vaultId: string, { from, to }: FolderMove): Promise<boolean> {
  const loader = new DeviceLoader(context)
  const written = await listWritten(context, vaultId)
  const last = maxBy(written, writtenAt)
  const placeOf = ({ filepath }: FileState) => to + filepath!.slice(from.length)
  // Nearly every other folder is known by this, and need not be listed.
  if (!last || !(await loader.exists(placeOf(last)))) return false

  const entries = (await loader.listDir(to)) ?? []
  const times = new Map(entries.map(({ filepath, updatedAt = '' }) => [filepath, Date.parse(updatedAt)]))
  const ageOf = (file: FileState) => writtenAt(file) - (times.get(placeOf(file)) ?? NaN)
  const same = written.filter(file => Math.abs(ageOf(file)) < ROUNDING)
  const isAnyOlder = written.some(file => ageOf(file) >= ROUNDING)
  return same.length > written.length / 2 && same.includes(last) && !isAnyOlder
}

/**
 * The pages of the missing folder, as their files were. Those that were taken away one by one have been deleted here. They
 * count too, unless somebody has gone on writing without them.
 */
async function listWritten(context: WorkerContext, vaultId: string): Promise<FileState[]> {
  const { Documents, vaultDatabases } = context.$deviceService
  const { pages } = await readStoredFiles(context, vaultId)
  const stored = new Map<string, FileState>([...pages.values()].map(page => [page.id, page]))
  const owed = await Documents.database(vaultId).table<OwedWrite>(OWED_WRITES).list()
  for (const { table, recordId, onDisk } of owed) if (table === Documents.tableName) stored.set(recordId, onDisk ?? {})
  const { pathHistory } = vaultDatabases.require(vaultId)
  await pathHistory.ready()
  const written = [...stored.values(), ...pathHistory.listTaken()].filter(file => pathOf(file) !== null)
  const last = Math.max(...written.map(writtenAt))
  return written.filter(({ since = Infinity }) => since > last)
}

function writtenAt({ updatedAt = '' }: FileState): number {
  return Date.parse(updatedAt)
}
