import { mkdir, readdir, stat } from 'node:fs/promises'
import { isRecord } from '@/shared/isRecord'

/** Remembers things of this device from one start to the next. */
export interface DeviceStore {
  get(key: string): unknown
  set(key: string, value: unknown): void
}

interface KnownFolder {
  path?: string
  /** With the birth time, since a new folder often gets the number of the one just deleted. */
  identity?: string
  device?: number
  wasMissing?: boolean
  isBlank?: boolean
}

/**
 * Whether a vault's folder is there. An empty one that is not the one we knew is never a folder from which everything was
 * deleted. When it has stood there all along, it is where a disk is mounted, and that disk is away; when it was missing
 * before and is on the same disk, it was made anew and waits to be filled.
 */
export class FolderPresence {
  /** Somebody was told that it is away, and has yet to hear of its return. */
  isMissed = false

  constructor(
    private readonly path: string,
    private readonly key: string,
    private readonly store: DeviceStore,
  ) {}

  get isBlank(): boolean {
    return this.known.isBlank === true
  }

  async isThere(): Promise<boolean> {
    const isThere = await this.look()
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
    // One that was never seen before it went missing has been made anew as well.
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

  /** The vault gives the folder up. Whichever it is given next is not that one gone empty. */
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
