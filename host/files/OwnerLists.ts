import { extname, join, relative, sep } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { chunk, pick } from 'lodash-es'
import { FileType } from '@/shared/constants'
import { isRecord } from '@/shared/isRecord'
import { digestOf, resolveFileType, type FileOwner, type FileOwners } from '@/shared/vaultFolder'
import type { DeviceStore } from './FolderPresence'
import { fileTimes, readStoredFile } from './readVaultFile'
import type { VaultFolders } from './VaultFolders'

/** More open files would be too many. */
const AT_ONCE = 100
/** After so many files the list is stored, and others have their turn. */
const STEP = 500
const PAUSE = 100

/**
 * Keeps for each vault which record a file belongs to. A vault can lose its database, or give up its folder for a while.
 * When both come together again, its records find their files by this list, whatever they are called by then.
 *
 * The paths are kept as seen from the vault's folder, which can have another place by then, too.
 */
export class OwnerLists {
  /** Of each vault, which call came last. */
  private readonly latest = new Map<string, symbol>()

  constructor(
    private readonly folders: VaultFolders,
    private readonly store: DeviceStore,
  ) {}

  /**
   * The first list of a large vault has thousands of files read. If velnor ends meanwhile, the next list goes on from
   * where this one has come. False when it is not stored whole, such as when another one took its place.
   */
  async note(vaultId: string, list: FileOwners): Promise<boolean> {
    const call = Symbol(vaultId)
    this.latest.set(vaultId, call)
    // A vault that gives up its folder may have left it already.
    const folder = this.folders.get(vaultId)?.path ?? this.folders.lastPathOf(vaultId)
    if (!folder) return false
    const known = new Map(this.readIn(folder, vaultId)?.owners.map(owner => [owner.id, owner]))
    const owners = new Map(list.owners.map(owner => [owner.id, asLastRead(owner, known.get(owner.id))]))
    const store = () => {
      const inFolder = [...owners.values()].map(owner => ({ ...owner, filepath: relative(folder, owner.filepath) }))
      this.store.set(keyOf(vaultId), { ...list, owners: inFolder })
    }
    store()
    const unread = list.owners.filter(owner => !isRead(owner, owners.get(owner.id)!))
    for (const step of chunk(unread, STEP)) {
      for (const group of chunk(step, AT_ONCE))
        for (const owner of await Promise.all(group.map(withDigest))) owners.set(owner.id, owner)
      if (this.latest.get(vaultId) !== call) return false
      store()
      await pause(PAUSE)
    }
    return true
  }

  read(vaultId: string): FileOwners | null {
    const folder = this.folders.get(vaultId)?.path
    return folder ? this.readIn(folder, vaultId) : null
  }

  private readIn(folder: string, vaultId: string): FileOwners | null {
    const list = this.store.get(keyOf(vaultId))
    if (!isRecord(list) || !Array.isArray(list.owners)) return null
    const owners = (list.owners as FileOwner[]).filter(({ filepath }) => !filepath.split(sep).includes('..'))
    return {
      database: String(list.database),
      owners: owners.map(owner => ({ ...owner, filepath: join(folder, owner.filepath) })),
    }
  }
}

/** Until a file is read again, what it said before is known of it. */
function asLastRead(owner: FileOwner, known: FileOwner | undefined): FileOwner {
  return known?.digest ? { ...owner, ...pick(known, ['filepath', 'updatedAt', 'digest']) } : owner
}

function isRead({ filepath, updatedAt }: FileOwner, known: FileOwner): boolean {
  if (resolveFileType(extname(filepath)) !== FileType.MARKDOWN) return true
  return Boolean(known.digest) && known.updatedAt === updatedAt && known.filepath === filepath
}

/** One that others have changed has none. */
async function withDigest(owner: FileOwner): Promise<FileOwner> {
  const file = await readStoredFile(owner.filepath).catch(() => null)
  if (!file || fileTimes(file.stats).updatedAt !== owner.updatedAt) return owner
  return { ...owner, digest: digestOf(file.content, file.header.replaceAll('\r\n', '\n')) }
}

function keyOf(vaultId: string): string {
  return `owners-${vaultId}`
}
