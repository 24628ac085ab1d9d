import type { DatabaseComms } from '../../context'

const QUIET_TIME = 100

/** Gathers what the window's store has to hear, so that thousands of changes arrive as a few messages. */
export class StoreBatch {
  private updates: object[] = []
  private deletes: string[] = []
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly comms: Pick<DatabaseComms, 'emit' | 'invoke'>,
    private readonly entity: string,
    private readonly batchSize: number,
  ) {}

  update(record: object): void {
    const { mdContent: _mdContent, ...fields } = record as { mdContent?: string }
    this.updates.push(fields)
    this.schedule()
  }

  delete(id: string): void {
    this.deletes.push(id)
    this.schedule()
  }

  private schedule(): void {
    clearTimeout(this.timer)
    if (this.updates.length > this.batchSize) this.sendUpdates(this.takeUpdates())
    if (this.deletes.length > this.batchSize) void this.sendDeletes(this.takeDeletes())
    this.timer = setTimeout(() => void this.flush(), QUIET_TIME)
  }

  /** Deletions first: a record may have come back since. */
  private async flush(): Promise<void> {
    const deletes = this.takeDeletes()
    const updates = this.takeUpdates()
    if (deletes.length > 0) await this.sendDeletes(deletes)
    if (updates.length > 0) this.sendUpdates(updates)
  }

  private takeUpdates(): object[] {
    const { updates } = this
    this.updates = []
    return updates
  }

  private takeDeletes(): string[] {
    const { deletes } = this
    this.deletes = []
    return deletes
  }

  private sendUpdates(records: object[]): void {
    this.comms.emit('store', `dispatch:${this.entity}/indexedDBUpdate`, records)
  }

  private async sendDeletes(ids: string[]): Promise<void> {
    try {
      await this.comms.invoke('store', `dispatch:${this.entity}/indexedDBDelete`, ids)
    } catch (error) {
      console.error(`The store was not told that records of ${this.entity} are deleted`, error)
    }
  }
}
