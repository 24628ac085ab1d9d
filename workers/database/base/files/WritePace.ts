/** Milliseconds without a change. */
const QUIET = 3000
/** Milliseconds. Whoever writes without a pause finds the page in its file after so long. */
const LONGEST_WAIT = 8000
/**
 * Milliseconds. While somebody writes on another device, the other program brings the file from there. It has time for that
 * until this one is written here.
 */
const QUIET_OF_OTHERS = 10_000
const LONGEST_OF_OTHERS = 60_000

interface Waiting {
  since: number
  isFromOthers: boolean
  timer: ReturnType<typeof setTimeout>
  write: () => void
  /** Those who wait for the file. */
  listeners: (() => void)[]
}

/**
 * Another program may mirror the folder of a cloud vault to a second device, where velnor writes the same files. It takes
 * each change within a second of its own for a conflict. So a file that was written a moment ago waits for a pause.
 */
export class WritePace {
  private readonly written = new Map<string, number>()
  private readonly waiting = new Map<string, Waiting>()
  /** Nobody writes in the window. */
  isFree = false

  /** Whether the file is to wait. Then `write` is called when its time has come. */
  holds(key: string, write: () => void, isFromOthers = false): boolean {
    const now = Date.now()
    const former = this.waiting.get(key)
    const isFree = this.isFree && !isFromOthers
    if (isFree || (!former && now - (this.written.get(key) ?? -Infinity) > LONGEST_WAIT)) {
      this.written.set(key, now)
      return false
    }
    clearTimeout(former?.timer)
    const since = former?.since ?? now
    const [quiet, longest] = isFromOthers ? [QUIET_OF_OTHERS, LONGEST_OF_OTHERS] : [QUIET, LONGEST_WAIT]
    const timer = setTimeout(() => this.release(key), Math.min(quiet, since + longest - now))
    this.waiting.set(key, { since, isFromOthers, timer, write, listeners: former?.listeners ?? [] })
    return true
  }

  /** Another program has brought the file of what somebody writes on another device, and will do so again. */
  renew(key: string): void {
    const waiting = this.waiting.get(key)
    if (!waiting?.isFromOthers) return
    clearTimeout(waiting.timer)
    waiting.since = Date.now()
    waiting.timer = setTimeout(() => this.release(key), QUIET_OF_OTHERS)
  }

  isWaiting(key: string): boolean {
    return this.waiting.has(key)
  }

  /** Resolves when it is no longer held back. */
  async released(key: string): Promise<void> {
    if (this.isFree) this.release(key)
    const waiting = this.waiting.get(key)
    if (waiting) await new Promise<void>(resolve => waiting.listeners.push(resolve))
  }

  /** The page is closed: it is written at once, and so is what is still to be saved of it. */
  leave(pageId: string): void {
    for (const key of [...this.written.keys()].filter(key => key.endsWith(`/${pageId}`))) {
      this.release(key)
      this.written.delete(key)
    }
  }

  /**
   * While nobody writes here, since the window is closed or has lost the focus, each file is written at once. What somebody
   * writes on another device waits all the same.
   */
  setFree(isFree: boolean): void {
    this.isFree = isFree
    if (isFree) for (const key of [...this.waiting.keys()]) this.release(key)
  }

  /** The file is being written, for whatever reason. */
  endWaiting(key: string): void {
    const waiting = this.waiting.get(key)
    if (!waiting) return
    clearTimeout(waiting.timer)
    this.waiting.delete(key)
    this.written.set(key, Date.now())
    for (const tell of waiting.listeners) tell()
  }

  private release(key: string): void {
    const write = this.waiting.get(key)?.write
    this.endWaiting(key)
    write?.()
  }
}
