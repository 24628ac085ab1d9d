import { Refusal } from '../http/Refusal'
import { ShortMemory } from '../http/ShortMemory'

/** Counts attempts by key, such as the caller's address. Each is forgotten a quarter of an hour after the first. */
export class AttemptLimit {
  private readonly counts = new ShortMemory<{ attempts: number }>(15 * 60_000)

  constructor(private readonly limit: number) {}

  isReached(key: string): boolean {
    return (this.counts.get(key)?.attempts ?? 0) >= this.limit
  }

  add(key: string): void {
    const count = this.counts.get(key) ?? this.counts.set(key, { attempts: 0 })
    count.attempts++
  }

  /** Refuses the attempt that is one too many. */
  count(key: string): void {
    if (this.isReached(key)) throw tooMany()
    this.add(key)
  }

  forgive(key: string): void {
    this.counts.take(key)
  }
}

export const tooMany = () => new Refusal(429, 'too many attempts')
