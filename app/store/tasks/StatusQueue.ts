import { shallowReactive } from 'vue'

const QUIET = 1500

/**
 * Applies ticks a moment after the last one. Lists hide completed tasks, so their rows would otherwise move up under
 * the pointer while somebody ticks one task after another.
 */
export class StatusQueue {
  private readonly waiting = shallowReactive(new Map<string, boolean>())
  private timer?: ReturnType<typeof setTimeout>

  constructor(private readonly apply: (id: string, isCompleted: boolean) => void) {}

  add(id: string, isCompleted: boolean): void {
    this.waiting.set(id, isCompleted)
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.flush(), QUIET)
  }

  waitingStatus(id: string): boolean | undefined {
    return this.waiting.get(id)
  }

  flush(): void {
    clearTimeout(this.timer)
    const ticks = [...this.waiting]
    this.waiting.clear()
    for (const [id, isCompleted] of ticks) this.apply(id, isCompleted)
  }
}
