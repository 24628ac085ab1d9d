/** A tab that is closed, reloaded or crashes cannot say so, but the browser lets go of its locks. */
const { locks } = navigator
const thread = crypto.randomUUID()
const isHeld = new Promise<void>(resolve => {
  void locks.request(thread, () => {
    resolve()
    return new Promise(() => {})
  })
})

/** The name of this thread, once all others can see that it lives. */
export async function nameOfThread(): Promise<string> {
  await isHeld
  return thread
}

export async function listLivingThreads(): Promise<Set<string | undefined>> {
  const { held = [] } = await locks.query()
  return new Set(held.map(({ name }) => name))
}

/** The lead among the open instances of a database. When it becomes free, the one that has waited longest takes it. */
export class Lead {
  isOurs = false
  private given = new AbortController()

  constructor(
    private readonly database: string,
    private readonly onTakeover: () => void,
  ) {}

  /** Resolves when it is known whether the lead was free. */
  async seek(): Promise<void> {
    await this.request({ ifAvailable: true })
    const { signal } = this.given
    if (!this.isOurs) this.request({ signal }).then(this.onTakeover, () => {})
  }

  giveUp(): void {
    this.isOurs = false
    this.given.abort()
    this.given = new AbortController()
  }

  private request(options: LockOptions): Promise<void> {
    const { signal } = this.given
    const untilGiven = new Promise(resolve => signal.addEventListener('abort', resolve))
    return new Promise((resolve, reject) => {
      const take = (lock: Lock | null) => {
        this.isOurs = lock !== null && !signal.aborted
        resolve()
        return this.isOurs ? untilGiven : undefined
      }
      locks.request(`${this.database} lead`, options, take).catch(reject)
    })
  }
}
