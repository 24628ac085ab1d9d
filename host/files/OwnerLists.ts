import { join, relative, sep } from 'node:path'
import { isRecord } from '@/shared/isRecord'
import type { FileOwner, FileOwners } from '@/shared/vaultFolder'
import type { DeviceStore } from './FolderPresence'
import type { VaultFolders } from './VaultFolders'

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

  note(vaultId: string, list: FileOwners | null): void {
    const folder = this.folders.get(vaultId)?.path
    if (!list) return this.store.set(keyOf(vaultId), null)
    if (!folder) return
    const owners = list.owners.map(owner => ({ ...owner, filepath: relative(folder, owner.filepath) }))
    this.store.set(keyOf(vaultId), { ...list, owners })
  }

  read(vaultId: string): FileOwners | null {
    const folder = this.folders.get(vaultId)?.path
    const list = this.store.get(keyOf(vaultId))
    if (!folder || !isRecord(list) || !Array.isArray(list.owners)) return null
    const owners = (list.owners as FileOwner[]).filter(({ filepath }) => !filepath.split(sep).includes('..'))
    return {
      database: String(list.database),
      owners: owners.map(owner => ({ ...owner, filepath: join(folder, owner.filepath) })),
    }
  }
}

function keyOf(vaultId: string): string {
  return `owners-${vaultId}`
}
