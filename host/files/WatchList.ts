import { existsSync, type Stats } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { FileType } from '@/shared/constants'
import { resolveFileType, type FolderEntry, type KnownFile, type WatchEvent } from '@/shared/vaultFolder'
import { FileWatcher } from './FileWatcher'
import { isPassedOver, listRecursive } from './listFolder'
import { isGone, isTemporaryFile } from './replaceFile'
import type { VaultFolder, VaultFolders } from './VaultFolders'
import { watchedEntityOf } from './watchedEntities'

/** The running watcher of each vault. */
export class WatchList {
  private readonly watchers = new Map<string, FileWatcher>()

  constructor(
    private readonly folders: VaultFolders,
    private readonly send: (batch: WatchEvent[]) => void,
    private readonly logError: (error: unknown) => void,
    private readonly watchDelay?: number,
  ) {}

  /** From now on the folder is one of ours. A watcher that the vault has already ends. */
  register(vaultId: string, path: string): void {
    this.stop(vaultId)
    const watcher = new FileWatcher(this.folders.add(vaultId, path), this.send, this.logError, this.watchDelay)
    this.watchers.set(vaultId, watcher)
    watcher.beginLater()
  }

  remove(vaultId: string): void {
    this.stop(vaultId)
    this.folders.remove(vaultId)
  }

  /** All that lies in a folder. What changes in a vault afterwards is reported by its watcher, none of it twice. */
  async list(folder: { id: string | null; filepath: string }): Promise<FolderEntry[]> {
    const vault = this.folders.list().find(({ path }) => path === folder.filepath)
    const watcher = this.watchers.get(vault?.id ?? '')
    if (!vault || !watcher) return listRecursive(folder)
    if (watcher.holdOff()) return this.listBeforeWatching(folder, vault, watcher)
    await watcher.ready
    return listRecursive(folder)
  }

  /** Somebody turns to the window, and is to see what others have done. */
  lookAround(): void {
    for (const watcher of this.watchers.values()) void watcher.lookAround()
  }

  /** The page files and folders that a vault's watcher knows. */
  structureOf(vaultId: string): KnownFile[] {
    const vault = this.folders.get(vaultId)
    if (!vault) throw new Error(`Vault ${vaultId} is not watched`)
    return vault.register.list().filter(({ path, isDirectory }) => isDirectory || typeOf(path) === FileType.MARKDOWN)
  }

  async listMissing(vaultId: string): Promise<string[]> {
    const vault = this.folders.get(vaultId)
    const known = vault?.register.formerPaths() ?? []
    if (!vault?.isOnNetwork) return known.filter(path => !existsSync(path))
    // Thousands of synchronous questions to a slow drive would hold up everything.
    const missing: string[] = []
    for (const path of known) if (await isGone(path)) missing.push(path)
    return missing
  }

  mediaMap(): KnownFile[] {
    const files = this.folders.list().flatMap(({ register }) => register.list())
    return files.filter(({ path, isFile }) => isFile && typeOf(path) === FileType.ATTACHMENT)
  }

  async close(): Promise<void> {
    const watchers = [...this.watchers.values()]
    this.watchers.clear()
    await Promise.all(watchers.map(watcher => watcher.unwatch()))
  }

  /** The watcher's own scan takes a second for a large vault, which the import can use better. */
  private async listBeforeWatching(
    folder: { id: string | null; filepath: string },
    { register }: VaultFolder,
    watcher: FileWatcher,
  ): Promise<FolderEntry[]> {
    try {
      const entries = await listRecursive(folder, (path, stats) => {
        if (isLeftover(path, stats)) void rm(path, { force: true }).catch(this.logError)
        if (isPassedOver(basename(path)) || !watchedEntityOf(path, stats)) return
        if (!register.isKnown(path, stats)) register.registerFileChange(path, stats)
      })
      register.isComplete = true
      return entries
    } finally {
      watcher.beginLater()
    }
  }

  private stop(vaultId: string): void {
    this.watchers.get(vaultId)?.unwatch().catch(this.logError)
    this.watchers.delete(vaultId)
  }
}

/** Of a write that a crash has cut off. */
function isLeftover(path: string, { ctimeMs }: Stats): boolean {
  return isTemporaryFile(basename(path)) && Date.now() - ctimeMs > 60_000
}

function typeOf(path: string): FileType {
  return resolveFileType(extname(path))
}
