/** Work on the same thing follows one another; work on other things does not wait for it. */
export class KeyedQueue {
  private readonly last = new Map<string, Promise<void>>()

  /** Whether something under the key runs or waits. */
  has(key: string): boolean {
    return this.last.has(key)
  }

  /** Resolves when all work that was given under the key until now is over, however it ended. */
  async settled(key: string): Promise<void> {
    await this.last.get(key)
  }

  /**
   * Starts when everything before it that has one of the keys is over, however that ended. It must not wait for work on
   * its own keys. It may ask whether anything waits behind it.
   */
  run<Result>(
    keyOrKeys: string | readonly string[],
    work: (isLast: () => boolean) => Promise<Result>,
  ): Promise<Result> {
    const keys = [keyOrKeys].flat()
    const isLast = () => keys.every(key => this.last.get(key) === over)
    const before = new Set(keys.flatMap(key => this.last.get(key) ?? []))
    const result = Promise.all(before).then(() => work(isLast))

    const over: Promise<void> = result.then(ignore, ignore).then(() => {
      for (const key of keys) if (this.last.get(key) === over) this.last.delete(key)
    })
    for (const key of keys) this.last.set(key, over)
    return result
  }
}

function ignore(): void {}
