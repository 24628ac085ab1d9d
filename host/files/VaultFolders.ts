import { realpath } from 'node:fs/promises'
import { dirname, isAbsolute, parse, resolve, sep } from 'node:path'
import { isRecord } from '@/shared/isRecord'
import { createTurns } from '@/shared/timing/createTurns'
import { FileFailureCode } from '@/shared/vaultFolder'
import { ChangeRegister } from './ChangeRegister'
import { FileError, isMissing } from './FileError'
import { FolderPresence, type DeviceStore } from './FolderPresence'

/** One vault's folder on disk. */
export class VaultFolder {
  readonly register = new ChangeRegister()
  readonly presence: FolderPresence
  /** Set by the watcher: the system does not tell what others do there, and it may take long to answer. */
  isOnNetwork = false
  /** For everything that writes in the vault: two could meet on one file, and moving a folder changes many paths. */
  readonly inTurn = createTurns()

  constructor(
    readonly id: string,
    readonly path: string,
    store: DeviceStore,
  ) {
    this.presence = new FolderPresence(path, presenceKey(id), store)
  }

  isThere(): Promise<boolean> {
    return this.presence.isThere()
  }
}

/** The folders in which the application may read and write, whatever path it is given. */
export class VaultFolders {
  private readonly vaults = new Map<string, VaultFolder>()
  private readonly chosen = new Set<string>()

  /**
   * The ids of records whose files begin with a byte order mark. Some programs tell by it how a file is to be read, so
   * the copy of such a file gets one too.
   */
  readonly marked = new Set<string>()

  constructor(private readonly store: DeviceStore) {}

  add(id: string, path: string): VaultFolder {
    const folder = resolve(path)
    if (!isAbsolute(path) || folder === parse(folder).root) {
      throw new FileError(FileFailureCode.OUTSIDE_VAULT, `Vault ${id} cannot lie there`)
    }
    const known = this.vaults.get(id)
    if (known?.path === folder) return known

    const vault = new VaultFolder(id, folder, this.store)
    this.vaults.set(id, vault)
    return vault
  }

  remove(id: string): void {
    this.vaults.get(id)?.presence.forget()
    this.vaults.delete(id)
  }

  get(id: string): VaultFolder | undefined {
    return this.vaults.get(id)
  }

  /** Where the vault lies, or lay last. The settings know it also when the vault itself has been away for a while. */
  lastPathOf(id: string): string | null {
    const known = this.store.get(presenceKey(id))
    return isRecord(known) && typeof known.path === 'string' ? known.path : null
  }

  /** The vault in which a path lies. */
  find(path: string): VaultFolder | undefined {
    return this.list().find(({ path: folder }) => isBelow(path, folder))
  }

  list(): VaultFolder[] {
    return [...this.vaults.values()]
  }

  /** The user picked the file or folder: it may be read until the application ends. */
  allowReading(path: string): void {
    this.chosen.add(resolve(path))
  }

  /** The vault in which a path may be written. Fails for every other path, and while the vault's disk is away. */
  async forWriting(path: string, vaultId?: string): Promise<VaultFolder> {
    const candidates = this.list().filter(vault => vaultId === undefined || vault.id === vaultId)
    const vault = candidates.find(({ path: folder }) => isBelow(path, folder))
    if (!vault) throw outside()
    if (!(await vault.presence.answersInTime()))
      throw new FileError(FileFailureCode.UNAVAILABLE, `Vault ${vault.id} is not there`)
    if (!(await isReallyBelow(path, vault.path))) throw outside()
    return vault
  }

  /** A file may be read if it lies in a vault or the user picked it, and not through a link that leads out of there. */
  async mayRead(path: string): Promise<boolean> {
    const vaults = this.list().filter(vault => isWithin(path, vault.path))
    for (const vault of vaults) if (!(await vault.isThere())) return false

    for (const folder of [...vaults.map(vault => vault.path), ...this.chosen]) {
      if (isWithin(path, folder) && (await isReallyBelow(path, folder))) return true
    }
    return false
  }
}

function presenceKey(vaultId: string): string {
  return `vaultFolders.${vaultId}`
}

function outside(): FileError {
  return new FileError(FileFailureCode.OUTSIDE_VAULT, 'The path lies in no known vault')
}

function isWithin(path: string, folder: string): boolean {
  return resolve(path) === folder || isBelow(path, folder)
}

export function isBelow(path: string, folder: string): boolean {
  return isAbsolute(path) && resolve(path).startsWith(folder + sep)
}

/** Follows links, since one inside a vault can lead anywhere. For a new file the folder that will hold it counts. */
export async function isReallyBelow(path: string, folder: string): Promise<boolean> {
  const [real, realFolder] = await Promise.all([realPathOfExisting(resolve(path)), realPathOfExisting(folder)])
  return real === realFolder || real.startsWith(realFolder + sep)
}

async function realPathOfExisting(path: string): Promise<string> {
  try {
    return await realpath(path)
  } catch (error) {
    if (!isMissing(error)) throw error
    return realPathOfExisting(dirname(path))
  }
}
