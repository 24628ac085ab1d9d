import type { ProgressEmitter } from '../base/BaseIndexedDB'

/** A file that was passed over, as the import log shows it. */
export interface SkippedFile {
  id: string
  filepath: string
  reason: string
}

interface ProgressReport {
  vaultId: string
  total: number
  loaded: number
  /** Seconds. */
  timeRemaining: number
  timeElapsed: number
  timestamp: number
}

export interface CompletionReport {
  vaultId: string
  timestamp: number
  total: number
  loaded: number
  unsupported: number
  data: SkippedFile[]
}

export interface ImportReports {
  /** The search knows the names of all files, although most of them may have yet to be read. */
  named: null
  progress: ProgressReport
  complete: CompletionReport
}

type Listeners = { [Event in keyof ImportReports]: ((report: ImportReports[Event]) => void)[] }

/** Counts the files and records of one import at a time and reports them to whoever listens. */
export class ImportProgress implements ProgressEmitter {
  private loaded = 0
  private total = 0
  private unsupported = 0
  private data: SkippedFile[] = []
  private startMs = Date.now()
  private readonly listeners: Listeners = { named: [], progress: [], complete: [] }

  constructor(readonly vaultId: string) {}

  on<Event extends keyof ImportReports>(event: Event, listener: (report: ImportReports[Event]) => void): void {
    this.listeners[event].push(listener)
  }

  /** The files that were left out so far. */
  get skipped(): readonly SkippedFile[] {
    return this.data
  }

  start(): void {
    this.reset()
    this.startMs = Date.now()
  }

  increaseTotal(count: number): void {
    this.total += count
  }

  increaseUnsupported(count = 1): void {
    this.unsupported += count
  }

  /** Counts a file that is left out and enters it in the import log. */
  skip(file: SkippedFile): void {
    this.increaseUnsupported()
    this.addData(file)
  }

  /** Files for the import log. */
  addData(files: SkippedFile | SkippedFile[]): void {
    this.data = this.data.concat(files)
  }

  progress(count: number, total = this.total): void {
    this.total = total
    this.loaded += count
    const now = Date.now()
    const elapsed = now - this.startMs
    const remaining = this.loaded ? (elapsed / this.loaded) * (total - this.loaded) : 0
    this.report('progress', {
      vaultId: this.vaultId,
      total,
      loaded: this.loaded,
      timeRemaining: Math.ceil(remaining / 1000),
      timeElapsed: Math.floor(elapsed / 1000),
      timestamp: now,
    })
  }

  named(): void {
    this.report('named', null)
  }

  /** After a failure, only what was done until then counts in the total. */
  cutShort(): void {
    this.total = this.loaded
  }

  done(): void {
    const { vaultId, total, loaded, unsupported, data } = this
    this.reset()
    this.report('complete', { vaultId, timestamp: Date.now(), total, loaded, unsupported, data })
  }

  private reset(): void {
    this.loaded = 0
    this.total = 0
    this.unsupported = 0
    this.data = []
  }

  private report<Event extends keyof ImportReports>(event: Event, report: ImportReports[Event]): void {
    for (const listener of this.listeners[event]) listener(report)
  }
}
