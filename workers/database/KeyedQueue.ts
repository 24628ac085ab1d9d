/** Work on the same thing follows one another; work on other things does not wait for it. */
export class KeyedQueue {
  private readonly last = new Map<string, Promise<void>>()

  /** Starts when everything before it that has one of the keys is over. It must not wait for work on its own keys. */
  run<Result>(keys: readonly string[], work: () => Promise<Result>): Promise<Result> {
    const before = new Set(keys.flatMap(key => this.last.get(key) ?? []))
    const result = Promise.all(before).then(work)

    const over: Promise<void> = result.then(ignore, ignore).then(() => {
      for (const key of keys) if (this.last.get(key) === over) this.last.delete(key)
    })
    for (const key of keys) this.last.set(key, over)
    return result
  }
}

function ignore(): void {}
