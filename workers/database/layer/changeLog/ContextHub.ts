interface HubEvents {
  latestRevisionIncremented: { database: string; revision: number }
  nodeMessage: { database: string }
}

type Signal = { [Name in keyof HubEvents]: { name: Name; event: HubEvents[Name] } }[keyof HubEvents]

/** How the open instances of a database hear of each other at once, in this thread and in those of other windows. */
class ContextHub {
  private readonly latestRevisions = new Map<string, number>()
  private readonly listeners = new Set<(signal: Signal) => void>()
  private readonly otherThreads = new BroadcastChannel('velnor change log')

  constructor() {
    this.otherThreads.onmessage = ({ data }: MessageEvent<Signal>) => this.receive(data)
  }

  /** The highest revision known to be committed. */
  latestRevision(database: string): number {
    return this.latestRevisions.get(database) ?? 0
  }

  /** As found when the database was opened: it may be a new one of the same name. */
  startFrom(database: string, revision: number): void {
    this.latestRevisions.set(database, revision)
  }

  announceRevision(database: string, revision: number): void {
    if (revision > this.latestRevision(database)) {
      this.raise({ name: 'latestRevisionIncremented', event: { database, revision } })
    }
  }

  raise(signal: Signal): void {
    this.otherThreads.postMessage(signal)
    this.receive(signal)
  }

  /** Answers how to stop listening. */
  listen(listener: (signal: Signal) => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  private receive(signal: Signal): void {
    if (signal.name === 'latestRevisionIncremented') {
      const { database, revision } = signal.event
      if (revision > this.latestRevision(database)) this.latestRevisions.set(database, revision)
    }
    for (const listener of [...this.listeners]) listener(signal)
  }
}

export const contextHub = new ContextHub()
