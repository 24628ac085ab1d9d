import type { Stats } from 'node:fs'
import { sep } from 'node:path'
import type { KnownFile } from '@/shared/vaultFolder'

interface FileState extends KnownFile {
  mtime: number
  size: number
  /** Written by this application. */
  isOurs: boolean
  /** Nobody could read it yet, so it counts as changed. */
  isNews?: boolean
}

/** Long enough for all that happens between a change and its reading. */
const MOVES_KEPT = 200

/**
 * Milliseconds. By then the watcher has found out what others did, and the database has learned of it. A write that was
 * refused is repeated after five seconds.
 */
const TELLING_TIME = 4000

/**
 * The files and folders of one vault as this application last wrote or reported them. Whatever the watcher meets in
 * just this state is no news: an echo of our own write, or an event told twice.
 */
export class ChangeRegister {
  private readonly states = new Map<string, FileState>()
  private readonly paths = new Map<string, string>()
  private readonly lastMoves: { from: string; to: string }[] = []
  /** What is no longer where it should be, with the time when that was noticed. */
  private readonly missed = new Map<string, number>()
  /** Folders in whose place others have put another one, with the time. */
  private readonly replacedByOthers = new Map<string, number>()
  /** From where others have moved something, with the time. */
  private readonly leftByOthers = new Map<string, number>()

  /** Everything in the folder was listed for the database, so whatever differs from here is news. */
  isComplete = false

  /** Whoever watches the folder is told of our own writes and moves. */
  onFileWrite: (path: string) => void = () => {}

  /** The file is to be looked at again, although nobody touched it. */
  onMissed: (path: string) => void = () => {}

  /** The status must be the one that the file keeps: read it after its times are set. */
  registerFileWrite(path: string, stats: Stats): void {
    this.set(path, { ...stateOf(path, stats), isOurs: true })
    this.onFileWrite(path)
  }

  /** What someone else did, or what was there from the start. */
  registerFileChange(path: string, stats: Stats): void {
    if (this.isOtherFolder(path, stats)) this.replacedByOthers.set(path, Date.now())
    this.set(path, { ...stateOf(path, stats), isOurs: false })
  }

  /** With all that lies below it. */
  registerDelete(path: string): void {
    for (const known of this.below(path)) this.remove(known)
  }

  /** Whatever the watcher finds there next is news. */
  expectNews(path: string): void {
    const state = this.states.get(path)
    if (state) state.isNews = true
  }

  /** Whoever was told of a file came too late to read it there. If it has only moved, it is news at its new place. */
  registerMiss(path: string): void {
    let place = path
    for (const { from, to } of this.lastMoves) {
      if (place === from || place.startsWith(from + sep)) place = to + place.slice(from.length)
    }
    this.expectNews(place)
    this.onMissed(place)
  }

  /** By someone else. The database does not know it yet. */
  registerForeignRename(from: string, to: string): void {
    this.registerRename(from, to)
    this.leftByOthers.set(from, Date.now())
  }

  /**
   * Of what is not there: whether others have just taken it away, or a folder around it, and whoever asks for it may
   * not know yet where it lies.
   */
  mayHaveMoved(path: string): boolean {
    const isRecent = (time: number) => Date.now() - time < TELLING_TIME
    for (const [place, time] of this.leftByOthers) if (!isRecent(time)) this.leftByOthers.delete(place)
    const places = [...this.leftByOthers.keys()]
    if (places.some(place => path === place || path.startsWith(place + sep))) return true

    if (!this.states.has(path)) return false
    const missedSince = this.missed.get(path) ?? Date.now()
    this.missed.set(path, missedSince)
    return isRecent(missedSince)
  }

  /** What lies below it is told of by itself. */
  forget(path: string): void {
    this.remove(path)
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

  /** Others have just put it there, and whoever asks for the folder that was there may not know. */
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
    birthtime: Math.round(stats.birthtimeMs),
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

/** A folder's times and size follow its contents, which have their own entries. */
function isSameState(known: FileState, now: FileState): boolean {
  if (known.isNews) return false
  if (identityOf(known) !== identityOf(now) || known.isDirectory !== now.isDirectory) return false
  return now.isDirectory || (known.mtime === now.mtime && known.size === now.size)
}
