import type { Stats } from 'node:fs'
import { sep } from 'node:path'
import type { KnownFile } from '@/shared/vaultFolder'

interface FileState extends KnownFile {
  mtime: number
  size: number
  /** Written by this application. */
  isOurs: boolean
  /** The watcher must report it again, for example since it was gone when the database came to read it. */
  isNews?: boolean
}

/** A file that the database wants to read may have moved since. So many moves are remembered to find it. */
const MOVES_KEPT = 200

/**
 * Milliseconds in which the watcher has found out what other programs did and the database has heard of it. Until then
 * the database may ask for a file at a path that it left. Such writes are refused, and repeated after five seconds.
 */
const TELLING_TIME = 4000

/** Milliseconds. After a large change the database has to read many files. */
const LONGEST_WORK = 60_000

/**
 * The files and folders of one vault as this application last wrote or reported them. Our writes are registered before
 * the system tells the watcher of them. When the watcher then finds "Trip.md" with the same size and times as
 * registered here, it is our own write, or an event that came twice, and is not reported to the database.
 */
export class ChangeRegister {
  private readonly states = new Map<string, FileState>()
  private readonly paths = new Map<string, string>()
  private readonly lastMoves: { from: string; to: string }[] = []
  /** Registered paths at which nothing was found, with the time when that was noticed, or when the search for it ended. */
  private readonly missed = new Map<string, number>()
  /** Paths at which another program has put a different folder, with the time. */
  private readonly replacedByOthers = new Map<string, number>()
  /** Paths from which another program has moved something, with the time. */
  private readonly leftByOthers = new Map<string, number>()
  /** Paths that were reported as removed, with the time. */
  private readonly toldAsRemoved = new Map<string, number>()

  /** The database has got a full listing of the folder. From then on every difference to this register is reported. */
  isComplete = false

  /** Set by the watcher: it looks again after our own writes, since the system does not tell of all that follows. */
  onFileWrite: (path: string) => void = () => {}

  /** Set by the watcher: where nobody tells what others do, it looks for a file that is gone. Resolves when it has. */
  search: () => Promise<void> = () => Promise.resolve()

  /** Set by the watcher: asks it to look at a file that has not changed. */
  onMissed: (path: string) => void = () => {}

  /** `stats` must be read after the file's times were set, or the file would differ from what is registered. */
  registerFileWrite(path: string, stats: Stats): void {
    this.set(path, { ...stateOf(path, stats), isOurs: true })
    this.onFileWrite(path)
  }

  /** For what another program wrote, and for what was in the folder from the start. */
  registerFileChange(path: string, stats: Stats): void {
    if (this.isOtherFolder(path, stats)) this.replacedByOthers.set(path, Date.now())
    this.set(path, { ...stateOf(path, stats), isOurs: false })
  }

  /** With all that lies below it. */
  registerDelete(path: string): void {
    for (const known of this.below(path)) this.remove(known)
  }

  /** The watcher is to report this file even if it has not changed. */
  expectNews(path: string): void {
    const state = this.states.get(path)
    if (state) state.isNews = true
  }

  /**
   * The database was told of a file and did not find it there. If it has moved since, it is reported at its new path.
   */
  registerMiss(path: string): void {
    let place = path
    for (const { from, to } of this.lastMoves) {
      if (place === from || place.startsWith(from + sep)) place = to + place.slice(from.length)
    }
    this.expectNews(place)
    this.onMissed(place)
  }

  /** A move by another program, of which the database has not heard yet. */
  registerForeignRename(from: string, to: string): void {
    this.registerRename(from, to)
    this.leftByOthers.set(from, Date.now())
  }

  /**
   * Asked when nothing is at a path: whether another program has just moved the file, or a folder around it, so that
   * the database may still ask for the old path.
   */
  mayHaveMoved(path: string): boolean {
    const isRecent = (time: number) => Date.now() - time < TELLING_TIME
    for (const [place, time] of this.leftByOthers) if (!isRecent(time)) this.leftByOthers.delete(place)
    const places = [...this.leftByOthers.keys()]
    if (places.some(place => path === place || path.startsWith(place + sep))) return true

    if (!this.states.has(path)) return false
    if (!this.missed.has(path)) this.beginSearch(path)
    return isRecent(this.missed.get(path)!)
  }

  /** However long it takes, nothing is written there before it has ended. */
  private beginSearch(path: string): void {
    this.missed.set(path, Infinity)
    void this.search().finally(() => {
      if (this.missed.has(path)) this.missed.set(path, Date.now())
    })
  }

  /** Without what lies below it: the system reports that by itself. */
  forget(path: string): void {
    this.remove(path)
    this.toldAsRemoved.set(path, Date.now())
  }

  /** Where something was that the database may still have: it can be busy with what was reported before. */
  formerPaths(): string[] {
    for (const [path, time] of this.toldAsRemoved) if (time < Date.now() - LONGEST_WORK) this.toldAsRemoved.delete(path)
    return [...this.states.keys(), ...this.toldAsRemoved.keys()]
  }

  /** With all that lies below it. */
  registerRename(from: string, to: string): void {
    this.lastMoves.push({ from, to })
    if (this.lastMoves.length > MOVES_KEPT) this.lastMoves.shift()
    for (const known of this.below(from)) {
      const state = this.states.get(known)
      this.remove(known)
      const path = to + known.slice(from.length)
      if (!state) continue
      this.set(path, { ...state, path })
      this.onFileWrite(path)
    }
  }

  has(path: string): boolean {
    return this.states.has(path)
  }

  get(path: string): KnownFile | undefined {
    return this.states.get(path)
  }

  isKnown(path: string, stats: Stats): boolean {
    const known = this.states.get(path)
    return known !== undefined && isSameState(known, stateOf(path, stats))
  }

  /** Whether another program has just put a different folder at this path, of which the database may not know yet. */
  isOtherFolder(path: string, stats: Stats): boolean {
    const since = this.replacedByOthers.get(path)
    if (since !== undefined && Date.now() - since < TELLING_TIME) return true
    this.replacedByOthers.delete(path)
    const known = this.states.get(path)
    return known?.isDirectory === true && stats.isDirectory() && identityOf(known) !== identityOf(stateOf(path, stats))
  }

  isFileWrite(path: string, stats: Stats): boolean {
    return this.isKnown(path, stats) && this.states.get(path)?.isOurs === true
  }

  /** Where a file was last seen: it keeps inode and birth time when it is moved. */
  findPath(stats: Stats): string | undefined {
    return this.paths.get(identityOf(stateOf('', stats)))
  }

  knownPaths(): string[] {
    return [...this.states.keys()]
  }

  list(): KnownFile[] {
    return [...this.states.values()].map(({ path, iNode, birthtime, isFile, isDirectory }) => ({
      path,
      iNode,
      birthtime,
      isFile,
      isDirectory,
    }))
  }

  private set(path: string, state: FileState): void {
    this.remove(path)
    this.states.set(path, state)
    this.paths.set(identityOf(state), path)
  }

  private remove(path: string): void {
    this.missed.delete(path)
    const state = this.states.get(path)
    if (!state) return
    this.states.delete(path)
    if (this.paths.get(identityOf(state)) === path) this.paths.delete(identityOf(state))
  }

  private below(path: string): string[] {
    if (!this.states.get(path)?.isDirectory) return [path]
    return [...this.states.keys()].filter(known => known === path || known.startsWith(path + sep))
  }
}

function stateOf(path: string, stats: Stats): FileState {
  return {
    path,
    iNode: stats.ino,
    // Network drives know no time of birth, and a new file often gets the inode of the one just deleted.
    birthtime: Math.round(stats.birthtimeMs || (stats.isFile() ? stats.mtimeMs : 0)),
    isFile: stats.isFile(),
    isDirectory: stats.isDirectory(),
    mtime: stats.mtimeMs,
    size: stats.size,
    isOurs: false,
  }
}

function identityOf({ iNode, birthtime }: KnownFile): string {
  return `${iNode} ${birthtime}`
}

/**
 * Times and size count for files alone: those of a folder change with its contents, which are registered themselves.
 */
function isSameState(known: FileState, now: FileState): boolean {
  if (known.isNews) return false
  if (identityOf(known) !== identityOf(now) || known.isDirectory !== now.isDirectory) return false
  return now.isDirectory || (known.mtime === now.mtime && known.size === now.size)
}
