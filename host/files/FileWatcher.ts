import { existsSync, lstatSync, type Stats } from 'node:fs'
import { basename, extname, relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'
import { FileType, type FileType as FileKind } from '@/shared/constants'
import { resolveFileType, type WatchedEntity, type WatchEvent } from '@/shared/vaultFolder'
import { isTemporaryFile } from './replaceFile'
import type { VaultFolder } from './VaultFolders'
import { WatchQueue } from './WatchQueue'

/** So long can a file be away before it counts as deleted: it may come back, or turn up elsewhere. */
const DELETE_TIMEOUT = 2000
/** How often a vault folder that is away is looked for. */
const RETURN_INTERVAL = 2000

/** These are no folders of the user's; those of the second list are not even looked into. */
const blacklist = ['.DS_Store', '.git', '.obsidian', '.trash', '.tasks', '.events', 'My Day']
const unwatched = ['.git', '.obsidian', '.tasks', '.events']

const entities: Partial<Record<FileKind, WatchedEntity>> = {
  [FileType.MARKDOWN]: 'document',
  [FileType.ATTACHMENT]: 'attachment',
  [FileType.CONFIG]: 'config',
}

/**
 * Finds out what others do in a vault folder. The events of the system only say where to look: what counts is how the
 * disk differs from what the vault's register knows, and our own writes stand in the register before they happen.
 */
export class FileWatcher {
  private facility: FSWatcher | null = null
  private isReady = false
  private isClosed = false
  private readonly timers = new Set<NodeJS.Timeout>()
  private readonly queue: WatchQueue
  private finishFirstScan = () => {}
  /** After the first scan. What changes from then on is reported. */
  readonly ready = new Promise<void>(resolve => (this.finishFirstScan = resolve))

  constructor(
    private readonly vault: VaultFolder,
    send: (batch: WatchEvent[]) => void,
    private readonly logError: (error: unknown) => void,
  ) {
    this.queue = new WatchQueue(vault.id, send)
    // The system's events pass over a file that someone removes right after we have written it.
    vault.register.onFileWrite = path => this.lookLater(path)
  }

  async watch(): Promise<void> {
    if (!(await this.vault.isThere())) {
      this.finishFirstScan()
      return this.awaitReturn()
    }
    if (this.isClosed || this.facility) return
    this.facility = watch(this.vault.path, {
      alwaysStat: true,
      followSymlinks: false,
      atomic: 300,
      awaitWriteFinish: { stabilityThreshold: 300, pollInterval: 100 },
      ignored: path => this.isUnwatched(path),
    })
    this.facility
      .on('add', (path, stats) => this.look(path, stats))
      .on('addDir', (path, stats) => this.look(path, stats))
      .on('change', (path, stats) => this.look(path, stats))
      .on('unlink', path => this.lookLater(path))
      .on('unlinkDir', path => this.lookLater(path))
      .on('ready', () => {
        this.isReady = true
        this.finishFirstScan()
      })
      .on('error', error => {
        this.logError(error)
        this.finishFirstScan()
      })
  }

  async unwatch(): Promise<void> {
    this.isClosed = true
    this.queue.clear()
    await this.stop()
  }

  private async stop(): Promise<void> {
    this.isReady = false
    for (const timer of this.timers) clearTimeout(timer)
    this.timers.clear()
    const facility = this.facility
    this.facility = null
    await facility?.close()
  }

  /** Something is at this path; is it news? The status of the event may be older than our last write. */
  private look(path: string, stats: Stats | undefined): void {
    const { register } = this.vault
    if (!stats || register.isKnown(path, stats)) return
    const now = lstatSync(path, { throwIfNoEntry: false })
    if (now && !register.isKnown(path, now)) this.report(path, now)
  }

  private report(path: string, stats: Stats): void {
    const { register } = this.vault
    const entity = this.entityOf(path, stats)
    if (!entity) return
    if (!this.isReady) return register.registerFileChange(path, stats)

    const from = register.has(path) ? undefined : register.findPath(stats)
    if (from && !existsSync(from)) {
      register.registerRename(from, path)
      this.queue.add({ event: 'rename', entity, path, from })
      if (register.isKnown(path, stats)) return
    }
    const event = register.has(path) ? 'change' : 'add'
    register.registerFileChange(path, stats)
    this.queue.add({ event, entity, path })
  }

  private lookLater(path: string): void {
    if (this.isReady) this.after(DELETE_TIMEOUT, () => this.confirmRemoval(path))
  }

  /** A path that was moved or removed by us is no longer known; one that exists again was never deleted. */
  private async confirmRemoval(path: string): Promise<void> {
    if (existsSync(path)) return
    const isVaultThere = await this.vault.isThere()
    if (!this.facility) return
    if (!isVaultThere) return this.loseVault()

    const { register } = this.vault
    const known = register.get(path)
    if (!known) return
    register.forget(path)
    const entity = known.isDirectory ? 'folder' : entities[resolveFileType(extname(path))]
    if (entity) this.queue.add({ event: 'delete', entity, path })
  }

  /** Nothing in it was deleted: its disk is away. */
  private async loseVault(): Promise<void> {
    await this.stop()
    this.queue.clear()
    this.queue.add({ event: 'delete', entity: 'vault', path: this.vault.path })
    this.awaitReturn()
  }

  private awaitReturn(): void {
    this.after(RETURN_INTERVAL, async () => {
      if (!(await this.vault.isThere())) return this.awaitReturn()
      await this.watch()
      this.queue.add({ event: 'add', entity: 'vault', path: this.vault.path })
    })
  }

  private after(delay: number, work: () => Promise<void>): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer)
      work().catch(this.logError)
    }, delay)
    this.timers.add(timer)
  }

  private entityOf(path: string, stats: Stats): WatchedEntity | undefined {
    if (path === this.vault.path) return undefined
    if (stats.isFile()) return entities[resolveFileType(extname(path))]
    if (!stats.isDirectory()) return undefined
    return blacklist.includes(basename(path)) ? undefined : 'folder'
  }

  private isUnwatched(path: string): boolean {
    const segments = relative(this.vault.path, path).split(sep)
    return segments.some(name => unwatched.includes(name)) || isTemporaryFile(basename(path))
  }
}
