const QUIET = 300
const LONGEST_WAIT = 10_000
const FIRST_PAGES = 1500
const LOOK_AGAIN = 50

/**
 * Reading a large vault keeps the engine busy for seconds. The window's lists come first; what only fills an index
 * waits until nobody has asked for a moment.
 */
export class IdleTime {
  private running = 0
  private lastRequest = Date.now()

  async during<Result>(request: () => Promise<Result>): Promise<Result> {
    this.running++
    try {
      return await request()
    } finally {
      this.running--
      this.lastRequest = Date.now()
    }
  }

  /** For work that somebody may be waiting for: it lets the first pages pass, and no whole vault. */
  comeSoon(): Promise<void> {
    return this.come(FIRST_PAGES)
  }

  async come(longestWait = LONGEST_WAIT): Promise<void> {
    const latest = Date.now() + longestWait
    const isBusy = () => this.running > 0 || Date.now() - this.lastRequest < QUIET
    while (isBusy() && Date.now() < latest) await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN))
  }
}
