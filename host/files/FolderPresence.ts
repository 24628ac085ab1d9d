import { mkdir, readdir, stat } from 'node:fs/promises'
import { isRecord } from '@/shared/isRecord'
import { atMost } from '@/shared/timing/atMost'
import { createTurns } from '@/shared/timing/createTurns'
import { shareNext } from '@/shared/timing/shareNext'

/** Remembers things of this device from one start to the next. */
export interface DeviceStore {
  get(key: string): unknown
  set(key: string, value: unknown): void
}

interface KnownFolder {
  path?: string
  /** Inode and birth time: a new folder often gets the inode of the one just deleted. */
  identity?: string
  device?: number
  wasMissing?: boolean
  isBlank?: boolean
}

/** Milliseconds. A sleeping disk needs some of them to wake up. */
const LONGEST_ANSWER = 20_000

/**
 * Decides whether a vault's folder is there. The danger is an empty folder: taken for the vault, it would look as if
 * all pages had been deleted. An empty folder that is not the one we knew, by its inode, means one of two things.
 * Either it is the mount point of a disk that is not connected: then the vault counts as away. Or the folder was
 * missing before and somebody has made it again on the same disk: then it is "blank", and the pages are written into it
 * once more.
 */
export class FolderPresence {
  /** The database was told that the folder is away, and not yet that it is back. */
  isMissed = false
  /** One question at a time: a drive that does not answer would take all the threads that read files. */
  readonly isThere = shareNext(createTurns(), async () => {
    const isThere = await this.look()
    if (!isThere) this.isMissed = true
    return isThere
  })

  constructor(
    private readonly path: string,
    private readonly key: string,
    private readonly store: DeviceStore,
  ) {}

  get isBlank(): boolean {
    return this.known.isBlank === true
  }

  /** A disk that does not answer for so long counts as away. Nobody may conclude that its files are gone. */
  async answersInTime(): Promise<boolean> {
    const isThere = (await atMost(LONGEST_ANSWER, this.isThere())) ?? false
    if (!isThere) this.isMissed = true
    return isThere
  }

  private async look(): Promise<boolean> {
    const stats = await stat(this.path).catch(() => null)
    if (!stats?.isDirectory()) {
      if (!this.known.wasMissing) this.known = { ...this.known, wasMissing: true }
      return false
    }
    const identity = `${stats.ino} ${stats.birthtimeMs}`
    if (this.known.identity === identity && !this.known.wasMissing) return true

    const isEmpty = (await readdir(this.path)).every(name => name.startsWith('.'))
    const { identity: former, device, wasMissing, isBlank } = this.known
    const isOther = former !== undefined && former !== identity
    if (isOther && isEmpty && !(wasMissing && device === stats.dev)) return false
    // A folder that is there after it was missing is a new one, also if we never saw the old one.
    const isNew = isOther || (former === undefined && wasMissing)
    this.known = { identity, device: stats.dev, isBlank: isNew ? isEmpty : isBlank }
    return true
  }

  async makeAnew(): Promise<void> {
    await mkdir(this.path, { recursive: true })
    this.known = { ...this.known, device: (await stat(this.path)).dev, wasMissing: true }
  }

  markFilled(): void {
    this.known = { ...this.known, isBlank: false }
  }

  /** The vault no longer uses this folder. Its next one may be empty without having lost anything. */
  forget(): void {
    this.known = {}
  }

  private get known(): KnownFolder {
    const known = this.store.get(this.key)
    return isRecord(known) && (known['path'] ?? this.path) === this.path ? known : {}
  }

  private set known(known: KnownFolder) {
    this.store.set(this.key, { ...known, path: this.path })
  }
}
