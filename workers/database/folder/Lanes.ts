/** Does a few pieces of work side by side, and the others in the order in which they came. The first failure ends it. */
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

  /** Also after a failure nothing is under way any more when this ends. */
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
