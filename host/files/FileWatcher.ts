import { existsSync, lstatSync, type Stats } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'
import { shareNext } from '@/shared/timing/shareNext'
import { differsInCaseAlone, type WatchEvent } from '@/shared/vaultFolder'
import { isMissing } from './FileError'
import { isOnNetwork } from './isOnNetwork'
import { isPassedOver } from './listFolder'
import { looksInTurn } from './looksInTurn'
import { isGone } from './replaceFile'
import type { VaultFolder } from './VaultFolders'
import { walkFolder } from './walkFolder'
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
  /** On a network drive, looks through the whole folder for what others have done. Elsewhere the system tells of that. */
  readonly lookAround: () => Promise<void>

  constructor(
    private readonly vault: VaultFolder,
    send: (batch: WatchEvent[]) => void,
    private readonly logError: (error: unknown) => void,
    private readonly startDelay = START_DELAY,
  ) {
    this.queue = new WatchQueue(vault, send)
    const look = shareNext(looksInTurn, () => this.lookThrough().catch(this.logError))
    this.lookAround = () => (vault.isOnNetwork ? look() : Promise.resolve())
    vault.register.search = this.lookAround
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
    this.vault.isOnNetwork = await isOnNetwork(root)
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
    this.tellReturn()
  }

  private tellReturn(): void {
    const { presence, path } = this.vault
    if (presence.isMissed || presence.isBlank) this.queue.add({ event: 'add', entity: 'vault', path })
    presence.isMissed = false
  }

  /** Looks through the whole folder as the first scan does. */
  private async lookThrough(): Promise<void> {
    const { presence } = this.vault
    if (!(await this.answers()) || presence.isBlank) return
    // While it did not answer, it counted as away.
    if (presence.isMissed) this.tellReturn()
    const missing = await this.findMissing()
    if (missing.length === 0) return
    // What somebody renames while its folder is read is found at neither path.
    const stillMissing = new Set(await this.findMissing())
    for (const path of missing) if (stillMissing.has(path)) this.lookLater(path)
  }

  /** Reports what is new or different, and answers the known paths at which nothing is any more. */
  private async findMissing(): Promise<string[]> {
    const found = new Set<string>()
    for await (const [path, stats] of walkFolder(this.vault.path)) {
      if (!this.isReporting) return []
      found.add(path)
      this.look(path, stats)
    }
    const missing: string[] = []
    for (const path of this.vault.register.knownPaths()) {
      if (!found.has(path) && (await isGone(path))) missing.push(path)
    }
    return missing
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
  private look(path: string, stats: Stats | null | undefined): void {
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
    if (from && (!existsSync(from) || differsInCaseAlone(from, path)) && this.hasBrought(path, from, stats)) {
      register.registerForeignRename(from, path)
      this.queue.add({ event: 'rename', entity, path, from })
      if (register.isKnown(path, stats)) return
    }
    const event = register.has(path) ? 'change' : 'add'
    register.registerFileChange(path, stats)
    this.queue.add({ event, entity, path })
  }

  /**
   * Where no folder has a time of birth, a new one can have the inode of one that was deleted. What has moved has brought
   * along something that lay in it.
   */
  private hasBrought(path: string, from: string, stats: Stats): boolean {
    if (!stats.isDirectory() || stats.birthtimeMs) return true
    const { register } = this.vault
    const inside = register.knownPaths().filter(known => dirname(known) === from)
    const isSame = (known: string) => {
      const there = statNow(path + known.slice(from.length))
      return there && register.findPath(there) === known
    }
    return inside.length === 0 || inside.some(isSame)
  }

  private lookLater(path: string): void {
    if (!this.isReporting) return
    const wasMissing = this.isMissing(path)
    this.after(DELETE_TIMEOUT, async () => {
      // What is asked synchronously holds up everything, also other vaults, until the drive answers. The system remembers
      // much of a drive, so that only an answer for this very path tells.
      if (this.vault.isOnNetwork) await looksInTurn(() => isGone(path))
      if (wasMissing) return this.confirmRemoval(path)
      // It was there, for example after our write, and may have moved just now: the watcher needs time to tell.
      if (this.isMissing(path)) this.lookLater(path)
    })
  }

  /**
   * Reports a removal, unless something is there again, or we removed it ourselves and it is not registered any more.
   */
  private async confirmRemoval(path: string): Promise<void> {
    if (!this.isMissing(path) || !(await this.answers())) return
    if (this.vault.presence.isBlank) return this.loseVault()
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

  /** Whether the vault's folder is there and watched. */
  private async answers(): Promise<boolean> {
    const isThere = await this.vault.isThere()
    if (!this.facility) return false
    if (!isThere) await this.loseVault()
    return isThere
  }

  /** The vault's own folder counts as missing until it has been looked at more closely: another can lie in its place. */
  private isMissing(path: string): boolean {
    return path === this.vault.path || !this.isStillThere(path)
  }

  /** Another program can put a file in place of a folder, or the other way round: then the old one is gone. */
  private isStillThere(path: string): boolean {
    const stats = statNow(path)
    return stats === null || (stats !== undefined && !this.isOfOtherKind(path, stats))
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

/** Undefined when nothing is there; null when that cannot be told, as in a folder that others have closed. */
function statNow(path: string): Stats | null | undefined {
  try {
    return lstatSync(path, { throwIfNoEntry: false })
  } catch (error) {
    // The path can lead through something that has become a file.
    return isMissing(error) ? undefined : null
  }
}
