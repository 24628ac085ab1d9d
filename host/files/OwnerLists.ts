import { extname, join, relative, sep } from 'node:path'
import { chunk } from 'lodash-es'
import { FileType } from '@/shared/constants'
import { isRecord } from '@/shared/isRecord'
import { digestOf, resolveFileType, type FileOwner, type FileOwners } from '@/shared/vaultFolder'
import type { DeviceStore } from './FolderPresence'
import { fileTimes, readStoredFile } from './readVaultFile'
import type { VaultFolders } from './VaultFolders'

/** More open files would be too many. */
const AT_ONCE = 100

/**
 * Keeps for each vault which record a file belongs to. A vault can lose its database, or give up its folder for a while.
 * When both come together again, its records find their files by this list, whatever they are called by then.
 *
 * The paths are kept as seen from the vault's folder, which can have another place by then, too.
 */
export class OwnerLists {
  constructor(
    private readonly folders: VaultFolders,
    private readonly store: DeviceStore,
  ) {}

  async note(vaultId: string, list: FileOwners | null): Promise<void> {
    // A vault that gives up its folder may have left it already.
    const folder = this.folders.get(vaultId)?.path ?? this.folders.lastPathOf(vaultId)
    if (!list) return this.store.set(keyOf(vaultId), null)
    if (!folder) return
    const known = new Map(this.readIn(folder, vaultId)?.owners.map(owner => [owner.id, owner]))
    const owners: FileOwner[] = []
    for (const group of chunk(list.owners, AT_ONCE))
      owners.push(...(await Promise.all(group.map(owner => withDigest(owner, known.get(owner.id))))))
    this.store.set(keyOf(vaultId), {
      ...list,
      owners: owners.map(owner => ({ ...owner, filepath: relative(folder, owner.filepath) })),
    })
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

/** Only a file that has been written or read since the last time is looked at. One that others have changed has none. */
async function withDigest(owner: FileOwner, known: FileOwner | undefined): Promise<FileOwner> {
  const { filepath, updatedAt = '' } = owner
  if (resolveFileType(extname(filepath)) !== FileType.MARKDOWN) return owner
  if (known?.digest && known.updatedAt === updatedAt && known.filepath === filepath)
    return { ...owner, digest: known.digest }
  const file = await readStoredFile(filepath).catch(() => null)
  if (!file || fileTimes(file.stats).updatedAt !== updatedAt) return owner
  return { ...owner, digest: digestOf(file.content, file.header.replaceAll('\r\n', '\n')) }
}

function keyOf(vaultId: string): string {
  return `owners-${vaultId}`
}
