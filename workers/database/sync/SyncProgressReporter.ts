/**
 * Turns counts of handled changes into reports for the listeners of an event. `start` zeroes the
 * counters and the clock, `progress` adds to them and reports with an estimate, and `done` zeroes
 * the counters and reports `complete` without counts. `increaseTotal` reports nothing: the new
 * total shows in the next `progress` call that is given none.
 */
export interface SyncProgress {
  vaultId: string
  timestamp: number
  total?: number
  loaded?: number
  /** Seconds. */
  timeRemaining?: number
  timeElapsed?: number
}

type ProgressEvent = 'progress' | 'complete'

/** Counts the changes of one pass in one direction. */
export class SyncProgressReporter {
  private loaded = 0
  private total = 0
  private startMs = Date.now()
  private readonly listeners: [ProgressEvent, (report: SyncProgress) => void][] = []

  constructor(private readonly vaultId: string) {}

  on(event: ProgressEvent, listener: (report: SyncProgress) => void): void {
    this.listeners.push([event, listener])
  }

  start(): void {
    this.loaded = this.total = 0
    this.startMs = Date.now()
    this.emit('progress', { total: 0, loaded: 0 })
  }

  progress(count: number, total = this.total): void {
    this.total = total
    this.loaded += count
    const { loaded } = this
    // Keeps the division below from dividing by zero.
    if (loaded === 0) return
    const elapsed = (Date.now() - this.startMs) / 1000
    // Average seconds per change so far, times the changes left: 10 of 40 in 5 seconds give 0.5 *
    // 30 = 15.
    const timeRemaining = Math.ceil((elapsed / loaded) * (total - loaded))
    this.emit('progress', { total, loaded, timeRemaining, timeElapsed: Math.floor(elapsed) })
  }

  increaseTotal(count: number): void {
    this.total += count
  }

  done(): void {
    this.loaded = this.total = 0
    this.emit('complete', {})
  }

  private emit(event: ProgressEvent, counts: Partial<SyncProgress>): void {
    const report = { vaultId: this.vaultId, timestamp: Date.now(), ...counts }
    for (const [name, listener] of this.listeners) if (name === event) listener(report)
  }
}
