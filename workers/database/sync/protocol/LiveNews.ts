import type { WorkerContext } from '../../context'

/** Called with the kind of record that was changed, or without one when messages may have been missed. */
type Listener = (kind?: string) => void

/** The live socket of one database. It is open for as long as anybody listens. */
export class LiveNews {
  private readonly listeners = new Set<Listener>()

  constructor(
    private readonly context: WorkerContext,
    private readonly vaultId: string,
  ) {}

  /** Answers how to stop listening. */
  listen(listener: Listener): () => void {
    this.listeners.add(listener)
    if (this.listeners.size === 1) this.open()
    return () => {
      if (this.listeners.delete(listener) && this.listeners.size === 0) this.close()
    }
  }

  /** Does not wait for the connection, which starts a pull itself when it is there. */
  private open(): void {
    const { context, vaultId } = this
    const tell = (kind?: string) => this.listeners.forEach(listener => listener(kind))
    context.on(this.events[0], payload => tell((payload as { entity?: string } | undefined)?.entity))
    context.on(this.events[1], () => tell())
    context.emit('cloudService', 'cloud websockets register namespace', { vaultId })
  }

  private close(): void {
    const { context, vaultId } = this
    for (const event of this.events) context.off(event)
    context.emit('cloudService', 'cloud websockets disconnect namespace', { vaultId })
  }

  private get events(): [changed: string, missed: string] {
    const key = this.vaultId || 'velnor-config'
    return [`${key}-change`, `protocol:fetch-remote-data:${key}`]
  }
}
