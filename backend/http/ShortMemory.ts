const capacity = 50_000

/**
 * Values that are forgotten after a while, such as attempts or sign-ins under way. The oldest go earlier when strangers
 * ask for too many.
 */
export class ShortMemory<Value> {
  private readonly entries = new Map<string, { value: Value; until: number }>()

  constructor(private readonly milliseconds: number) {}

  set(key: string, value: Value): Value {
    for (const [oldest, { until }] of this.entries) {
      if (until > Date.now() && this.entries.size < capacity) break
      this.entries.delete(oldest)
    }
    this.entries.delete(key)
    this.entries.set(key, { value, until: Date.now() + this.milliseconds })
    return value
  }

  get(key: string): Value | undefined {
    const entry = this.entries.get(key)
    return entry && entry.until > Date.now() ? entry.value : undefined
  }

  /** Answers a value once, and forgets it. */
  take(key: string): Value | undefined {
    const value = this.get(key)
    this.entries.delete(key)
    return value
  }
}
