import { FileType } from '@/shared/constants'
import { resolveFileType, type KnownFile, type WatchEvent } from '@/shared/vaultFolder'
import { extname } from 'node:path'
import { FileWatcher } from './FileWatcher'
import type { VaultFolders } from './VaultFolders'

/** The running watcher of each vault. */
export class WatchList {
  private readonly watchers = new Map<string, FileWatcher>()

  constructor(
    private readonly folders: VaultFolders,
    private readonly send: (batch: WatchEvent[]) => void,
    private readonly logError: (error: unknown) => void,
  ) {}

  /** From now on the folder is one of ours. A watcher that the vault has already ends. */
  register(vaultId: string, path: string): void {
    this.stop(vaultId)
    const watcher = new FileWatcher(this.folders.add(vaultId, path), this.send, this.logError)
    this.watchers.set(vaultId, watcher)
    watcher.watch().catch(this.logError)
  }

  remove(vaultId: string): void {
    this.stop(vaultId)
    this.folders.remove(vaultId)
  }

  /** What changes after a listing must reach the watcher, so the watcher stands first. */
  async untilReady(path: string): Promise<void> {
    const vault = this.folders.list().find(({ path: folder }) => folder === path)
    if (vault) await this.watchers.get(vault.id)?.ready
  }

  /** The page files and folders that a vault's watcher knows. */
  structureOf(vaultId: string): KnownFile[] {
    const vault = this.folders.get(vaultId)
    if (!vault) throw new Error(`Vault ${vaultId} is not watched`)
    return vault.register.list().filter(({ path, isDirectory }) => isDirectory || typeOf(path) === FileType.MARKDOWN)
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

  private stop(vaultId: string): void {
    this.watchers.get(vaultId)?.unwatch().catch(this.logError)
    this.watchers.delete(vaultId)
  }
}

function typeOf(path: string): FileType {
  return resolveFileType(extname(path))
}
