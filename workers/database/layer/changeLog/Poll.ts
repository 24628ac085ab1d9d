/**
 * Runs on a chain of single timers, each set only when the work before it has ended. A signal
 * marks the next run as active, and cuts a long sleep short.
 */
const SPREAD = 500
const ACTIVE = 1000
const ASLEEP = 60_000
const WAKE_UP = 200

/** Repeats its work about every second while something happens, else once a minute. */
export class Poll {
  private timer: ReturnType<typeof setTimeout> | undefined
  private isActive = false
  private isAsleep = false
  private lastRun = Date.now()

  constructor(private readonly work: () => Promise<void>) {}

  start(): void {
    this.schedule(ACTIVE)
  }

  stop(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }

  /** Something happened. */
  signal(): void {
    this.isActive = true
    if (!this.isAsleep || this.timer === undefined) return
    const elapsed = Date.now() - this.lastRun
    if (elapsed > ASLEEP - ACTIVE) return
    this.isAsleep = false
    // Keeps some distance from the last run: 50 ms after it the delay is 200, after 600 ms it is
    // 600, after 5000 ms it is 200.
    this.schedule(elapsed < ACTIVE ? Math.max(elapsed, WAKE_UP) : WAKE_UP)
  }

  private schedule(delay: number): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => void this.run(), delay)
  }

  private async run(): Promise<void> {
    const timer = this.timer
    this.lastRun = Date.now()
    this.isAsleep = !this.isActive
    this.isActive = false
    if (this.isAsleep) return this.schedule(ASLEEP)

    await this.work()
    // A different timer means that `stop` came during the work, and the chain must end here.
    if (this.timer === timer) this.schedule(ACTIVE + Math.random() * SPREAD)
  }
}
