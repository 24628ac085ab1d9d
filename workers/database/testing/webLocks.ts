type Task = (lock: Lock | null) => unknown

interface Request {
  name: string
  grant: () => void
}

/** The locks of a browser, which Node gives to no thread. */
class TestLocks {
  private held: Request[] = []
  private waiting: Request[] = []

  request(name: string, ...given: [Task] | [LockOptions, Task]): Promise<unknown> {
    const task = given.at(-1) as Task
    const { ifAvailable, signal }: LockOptions = given.length === 2 ? given[0] : {}
    return new Promise((resolve, reject) => {
      const run = (lock: Lock | null) => Promise.resolve().then(() => task(lock))
      const request: Request = {
        name,
        grant: () => {
          this.held.push(request)
          const letGo = () => this.letGo(request)
          run({ name, mode: 'exclusive' }).finally(letGo).then(resolve, reject)
        },
      }
      if (ifAvailable && this.isHeld(name)) return void run(null).then(resolve, reject)
      signal?.addEventListener('abort', () => {
        if (!this.waiting.includes(request)) return
        this.waiting = this.waiting.filter(other => other !== request)
        reject(signal.reason as Error)
      })
      this.waiting.push(request)
      this.grantNext(name)
    })
  }

  query(): Promise<LockManagerSnapshot> {
    return Promise.resolve({ held: this.held.map(({ name }) => ({ name })), pending: [] })
  }

  /** All who held one are dead. */
  forget(): void {
    this.held = []
    this.waiting = []
  }

  private isHeld(name: string): boolean {
    return this.held.some(request => request.name === name)
  }

  private letGo(request: Request): void {
    if (!this.held.includes(request)) return
    this.held = this.held.filter(other => other !== request)
    this.grantNext(request.name)
  }

  private grantNext(name: string): void {
    const next = this.isHeld(name) ? undefined : this.waiting.find(request => request.name === name)
    this.waiting = this.waiting.filter(other => other !== next)
    next?.grant()
  }
}

export const testLocks = new TestLocks()
const { navigator = {} } = globalThis as { navigator?: object }
Object.defineProperty(navigator, 'locks', { value: testLocks, configurable: true })
Object.defineProperty(globalThis, 'navigator', { value: navigator, configurable: true, writable: true })
