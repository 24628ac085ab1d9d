/**
 * A lock for many readers or one writer: `beside` runs with others, `alone` waits for them, and later work waits for
 * it. (With `createTurns`, everything waits for everything.)
 */
export class SharedTurns {
  private lastAlone: Promise<unknown> = Promise.resolve()
  private readonly besideSince = new Set<Promise<unknown>>()

  beside<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.lastAlone.then(work)
    const over: Promise<unknown> = result.then(ignore, ignore).then(() => this.besideSince.delete(over))
    this.besideSince.add(over)
    return result
  }

  alone<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = Promise.all([this.lastAlone, ...this.besideSince]).then(work)
    this.lastAlone = result.then(ignore, ignore)
    return result
  }
}

function ignore(): void {}
