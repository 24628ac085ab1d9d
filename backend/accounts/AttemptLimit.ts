import { Refusal } from '../http/Refusal'
import { ShortMemory } from '../http/ShortMemory'

/** So many attempts in a quarter of an hour. */
export class AttemptLimit {
  private readonly counts = new ShortMemory<{ attempts: number }>(15 * 60_000)

  constructor(private readonly limit: number) {}

  count(key: string): void {
    const count = this.counts.get(key) ?? this.counts.set(key, { attempts: 0 })
    if (++count.attempts > this.limit) throw new Refusal(429, 'too many attempts')
  }

  forgive(key: string): void {
    this.counts.take(key)
  }
}
