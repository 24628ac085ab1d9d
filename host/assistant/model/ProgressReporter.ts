import { throttle } from 'lodash-es'
import type { HostEvents } from '../../../bridge/HostEvents'

export type ProgressReport = HostEvents['fetch-model-progress'][0]

const REPORT_INTERVAL = 1000

/** Tells how far one download is: at its first bytes, and then about once a second. */
export class ProgressReporter {
  private total = 0
  private startLoaded = 0
  private loaded = 0
  private startTime = 0
  private readonly progressEmit = throttle(() => this.report(), REPORT_INTERVAL, { trailing: false })

  constructor(private readonly listener: (report: ProgressReport) => void) {}

  /** `start` bytes were downloaded earlier. They say nothing about the speed. */
  initialize(start: number, total: number): void {
    this.startLoaded = this.loaded = start
    this.total = total
    this.startTime = Date.now()
  }

  progress(bytes: number): void {
    this.loaded += bytes
    this.progressEmit()
  }

  private report(): void {
    const { loaded, total } = this
    const timePerByte = (Date.now() - this.startTime) / (loaded - this.startLoaded)
    this.listener({ loaded, total, remainingTime: timePerByte * (total - loaded) })
  }
}
