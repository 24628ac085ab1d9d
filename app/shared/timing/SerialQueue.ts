type Job = () => Promise<unknown> | void

/** Runs asynchronous jobs one after another. A job that must report its failure catches it itself. */
export class SerialQueue {
  queue: Job[] = []
  isProcessing = false
  private waiting: (() => void)[] = []

  /** The first job starts before this returns. */
  execute(job: Job): void {
    this.queue.push(job)
    void this.process()
  }

  async process(): Promise<void> {
    if (this.isProcessing) return
    this.isProcessing = true
    for (let job = this.queue.shift(); job; job = this.queue.shift()) {
      try {
        await job()
      } catch {
        // The jobs behind a failed one run all the same.
      }
    }
    this.isProcessing = false
    this.onCompleteCallback()
  }

  /** Resolves when the queue has run dry, at once when it is idle. */
  awaitQueueFinish(): Promise<void> {
    if (!this.isProcessing) return Promise.resolve()
    return new Promise(resolve => this.waiting.push(resolve))
  }

  private onCompleteCallback(): void {
    const waiting = this.waiting
    this.waiting = []
    for (const resolve of waiting) resolve()
  }
}
