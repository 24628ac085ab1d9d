/**
 * Runs up to `count` pieces of work at the same time and the others after them, in their order. After a failure no
 * further one is started.
 */
export class Lanes {
  private readonly waiting: (() => Promise<void>)[] = []
  private readonly running = new Set<Promise<void>>()
  private failure: { error: unknown } | null = null

  constructor(private readonly count: number) {}

  get hasFailed(): boolean {
    return this.failure !== null
  }

  add(work: () => Promise<void>): void {
    this.waiting.push(work)
    this.startNext()
  }

  /** Waits until nothing runs any more, also after a failure, and then throws the first failure. */
  async finish(): Promise<void> {
    while (this.running.size) await Promise.all(this.running)
    if (this.failure) throw this.failure.error
  }

  private startNext(): void {
    const work = this.failure || this.running.size === this.count ? undefined : this.waiting.shift()
    if (!work) return
    const run: Promise<void> = work()
      .catch((error: unknown) => void (this.failure ??= { error }))
      .then(() => {
        this.running.delete(run)
        this.startNext()
      })
    this.running.add(run)
  }
}

export function inLanes<Item>(items: Item[], count: number, work: (item: Item) => Promise<void>): Promise<void> {
  const lanes = new Lanes(count)
  for (const item of items) lanes.add(() => work(item))
  return lanes.finish()
}

export function makeChunks<Item>(items: Item[], size: number): Item[][] {
  const chunks: Item[][] = []
  for (let start = 0; start < items.length; start += size) chunks.push(items.slice(start, start + size))
  return chunks
}
