import { existsSync, lstatSync, type Stats } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'
import { differsInCaseAlone, type WatchEvent } from '@/shared/vaultFolder'
import { isPassedOver } from './listFolder'
import type { VaultFolder } from './VaultFolders'
import { watchedEntityOf, watchedFileOf } from './watchedEntities'
import { WatchQueue } from './WatchQueue'

/** A file counts as deleted when it was gone for so long. Many programs save by deleting a file and writing it anew. */
const DELETE_TIMEOUT = 2000
/** How often a vault folder that is away is looked for. */
const RETURN_INTERVAL = 2000

/** Watching begins after the first import, which reads everything anyway. */
const START_DELAY = 3000

/**
 * Finds out what other programs do in a vault folder, and reports it in batches.
 *
 * The system's events only say where to look. What is reported is the difference between the disk and the vault's
 * `ChangeRegister`, in which our own writes are noted as well. Example: another program renames "Trip.md" to "Rome.md".
 * The system says "removed" and "added"; the new file has the registered inode of "Trip.md", so one "rename" is
 * reported.
 */
export class FileWatcher {
  private facility: FSWatcher | null = null
  /** Before that, what is found is registered without being reported. */
  private isReporting = false
  private hasBegun = false
  private isClosed = false
  /** The paths that the first scan has found, while it runs. */
  private seen: Set<string> | null = null
  private start: NodeJS.Timeout | undefined
  private readonly timers = new Set<NodeJS.Timeout>()
  private readonly queue: WatchQueue
  private finishFirstScan = () => {}
  /** Resolves after the first scan. */
  readonly ready = new Promise<void>(resolve => (this.finishFirstScan = resolve))

  constructor(
    private readonly vault: VaultFolder,
    send: (batch: WatchEvent[]) => void,
    private readonly logError: (error: unknown) => void,
    private readonly startDelay = START_DELAY,
  ) {
    this.queue = new WatchQueue(vault, send)
    // When another program removes a file right after we have written it, the system may tell of neither.
    vault.register.onFileWrite = path => this.lookLater(path)
    vault.register.onMissed = path => {
      if (this.isReporting) this.look(path, statNow(path))
    }
  }

  beginLater(): void {
    this.start = setTimeout(() => void this.watch().catch(this.logError), this.startDelay)
  }

  /** False when it has begun already. */
  holdOff(): boolean {
    clearTimeout(this.start)
    return !this.hasBegun
  }

  async watch(): Promise<void> {
    this.hasBegun = true
    if (!(await this.vault.isThere())) {
      this.finishFirstScan()
      return this.isClosed ? undefined : this.loseVault()
    }
    // Links inside the folder are not followed, but the vault's folder may itself be a link.
    const root = await realpath(this.vault.path)
    if (this.isClosed || this.facility) return
    this.isReporting = this.vault.register.isComplete && !this.vault.presence.isBlank
    this.seen = new Set()
    const inVault = (path: string) => join(this.vault.path, relative(root, path))
    this.facility = watch(root, {
      alwaysStat: true,
      followSymlinks: false,
      ignorePermissionErrors: true,
      atomic: 300,
      awaitWriteFinish: { stabilityThreshold: 300, pollInterval: 100 },
      // The same names that a listing of the folder leaves out.
      ignored: path => relative(root, path).split(sep).some(isPassedOver),
    })
    this.facility
      .on('add', (path, stats) => this.look(inVault(path), stats))
      .on('addDir', (path, stats) => this.look(inVault(path), stats))
      .on('change', (path, stats) => this.look(inVault(path), stats))
      .on('unlink', path => this.lookLater(inVault(path)))
      .on('unlinkDir', path => this.lookLater(inVault(path)))
      .on('ready', () => this.endFirstScan())
      .on('error', error => {
        this.logError(error)
        this.finishFirstScan()
      })
    const { presence, path } = this.vault
    if (presence.isMissed || presence.isBlank) this.queue.add({ event: 'add', entity: 'vault', path })
    presence.isMissed = false
  }

  /** What is registered and was not found has been removed before the watching began. */
  private endFirstScan(): void {
    const { register } = this.vault
    const missed = this.isReporting ? register.knownPaths().filter(path => !this.seen?.has(path)) : []
    this.seen = null
    this.isReporting = true
    for (const path of missed) this.lookLater(path)
    this.finishFirstScan()
  }

  async unwatch(): Promise<void> {
    this.isClosed = true
    clearTimeout(this.start)
    this.queue.clear()
    await this.stop()
  }

  private async stop(): Promise<void> {
    this.isReporting = false
    for (const timer of this.timers) clearTimeout(timer)
    this.timers.clear()
    const facility = this.facility
    this.facility = null
    await facility?.close()
  }

  /** Looks at what is at this path. The event's `stats` may be older than our last write, so they are read again. */
  private look(path: string, stats: Stats | undefined): void {
    const { register } = this.vault
    this.seen?.add(path)
    if (!stats || register.isKnown(path, stats)) return
    // A folder in place of a file, or the other way round: first the removal of the old one is reported.
    if (this.isReporting && this.isOfOtherKind(path, stats)) return this.lookLater(path)
    const now = statNow(path)
    if (now && !register.isKnown(path, now)) this.report(path, now)
  }

  private report(path: string, stats: Stats): void {
    const { register } = this.vault
    const entity = path === this.vault.path ? undefined : watchedEntityOf(path, stats)
    if (!entity) return
    if (!this.isReporting) return register.registerFileChange(path, stats)

    const from = register.has(path) ? undefined : register.findPath(stats)
    if (from && (!existsSync(from) || differsInCaseAlone(from, path))) {
      register.registerForeignRename(from, path)
      this.queue.add({ event: 'rename', entity, path, from })
      if (register.isKnown(path, stats)) return
    }
    const event = register.has(path) ? 'change' : 'add'
    register.registerFileChange(path, stats)
    this.queue.add({ event, entity, path })
  }

  private lookLater(path: string): void {
    if (!this.isReporting) return
    const wasMissing = this.isMissing(path)
    this.after(DELETE_TIMEOUT, async () => {
      if (wasMissing) return this.confirmRemoval(path)
      // It was there, for example after our write, and may have moved just now: the watcher needs time to tell.
      if (this.isMissing(path)) this.lookLater(path)
    })
  }

  /**
   * Reports a removal, unless something is there again, or we removed it ourselves and it is not registered any more.
   */
  private async confirmRemoval(path: string): Promise<void> {
    if (!this.isMissing(path)) return
    const isVaultThere = await this.vault.isThere()
    if (!this.facility) return
    if (!isVaultThere || this.vault.presence.isBlank) return this.loseVault()
    if (this.isStillThere(path)) return

    const { register } = this.vault
    const known = register.get(path)
    if (!known) return
    register.forget(path)
    const entity = known.isDirectory ? 'folder' : watchedFileOf(path)
    if (entity) this.queue.add({ event: 'delete', entity, path })
    const stats = statNow(path)
    if (!stats) return
    // Where a folder has become a file, the system does not tell of what was in the folder.
    for (const inside of register.knownPaths()) if (inside.startsWith(path + sep)) await this.confirmRemoval(inside)
    this.look(path, stats)
  }

  /** The vault's own folder counts as missing until it has been looked at more closely: another can lie in its place. */
  private isMissing(path: string): boolean {
    return path === this.vault.path || !this.isStillThere(path)
  }

  /** Another program can put a file in place of a folder, or the other way round: then the old one is gone. */
  private isStillThere(path: string): boolean {
    const stats = statNow(path)
    return stats !== undefined && !this.isOfOtherKind(path, stats)
  }

  private isOfOtherKind(path: string, stats: Stats): boolean {
    const known = this.vault.register.get(path)
    return known !== undefined && known.isDirectory !== stats.isDirectory()
  }

  /** The whole folder is gone, probably with its disk. Its pages must not count as deleted. */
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
    })
  }

  private after(delay: number, work: () => Promise<void>): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer)
      work().catch(this.logError)
    }, delay)
    this.timers.add(timer)
  }
}

/** `lstat` alone would throw for a path below something that has become a file. */
function statNow(path: string): Stats | undefined {
  return existsSync(path) ? lstatSync(path, { throwIfNoEntry: false }) : undefined
}
