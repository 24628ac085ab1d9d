import { existsSync, lstatSync, type Stats } from 'node:fs'
import { realpath } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'
import type { WatchEvent } from '@/shared/vaultFolder'
import { isPassedOver } from './listFolder'
import type { VaultFolder } from './VaultFolders'
import { watchedEntityOf, watchedFileOf } from './watchedEntities'
import { WatchQueue } from './WatchQueue'

/** So long can a file be away before it counts as deleted: it may come back, or turn up elsewhere. */
const DELETE_TIMEOUT = 2000
/** How often a vault folder that is away is looked for. */
const RETURN_INTERVAL = 2000

/** What changed in the folder is worth a look only after an import that may be under way. */
const START_DELAY = 3000

/**
 * Finds out what others do in a vault folder. The events of the system only say where to look: what counts is how the
 * disk differs from what the vault's register knows, and our own writes stand in the register before they happen.
 */
export class FileWatcher {
  private facility: FSWatcher | null = null
  /** From here on differences are reported; before, they are only noted. */
  private isReporting = false
  private hasBegun = false
  private isClosed = false
  /** What the first scan has met. */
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
    // The system's events pass over a file that someone removes right after we have written it.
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
    // Links in the folder are not followed, but the folder may be one itself.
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
      // What a listing of the folder leaves out must not come in this way.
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

  /** What was known and is not there any more was removed before the system could tell. */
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

  /** Something is at this path; is it news? The status of the event may be older than our last write. */
  private look(path: string, stats: Stats | undefined): void {
    const { register } = this.vault
    this.seen?.add(path)
    if (!stats || register.isKnown(path, stats)) return
    // What was there before goes first.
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
    if (from && !existsSync(from)) {
      register.registerForeignRename(from, path)
      this.queue.add({ event: 'rename', entity, path, from })
      if (register.isKnown(path, stats)) return
    }
    const event = register.has(path) ? 'change' : 'add'
    register.registerFileChange(path, stats)
    this.queue.add({ event, entity, path })
  }

  private lookLater(path: string): void {
    if (this.isReporting) this.after(DELETE_TIMEOUT, () => this.confirmRemoval(path))
  }

  /** A path that was moved or removed by us is no longer known; one that exists again was never deleted. */
  private async confirmRemoval(path: string): Promise<void> {
    if (this.isStillThere(path) && path !== this.vault.path) return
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
    // Of what lay in a folder that is a file now the system says nothing.
    for (const inside of register.knownPaths()) if (inside.startsWith(path + sep)) await this.confirmRemoval(inside)
    this.look(path, stats)
  }

  /** Others can put a file in place of a folder, or the other way round. */
  private isStillThere(path: string): boolean {
    const stats = statNow(path)
    return stats !== undefined && !this.isOfOtherKind(path, stats)
  }

  private isOfOtherKind(path: string, stats: Stats): boolean {
    const known = this.vault.register.get(path)
    return known !== undefined && known.isDirectory !== stats.isDirectory()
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

/** Below a folder that is a file by now the system has more to say than that nothing is there. */
function statNow(path: string): Stats | undefined {
  return existsSync(path) ? lstatSync(path, { throwIfNoEntry: false }) : undefined
}
