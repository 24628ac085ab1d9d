import { debounce } from 'lodash-es'
import { createTurns } from '@/shared/timing'
import type { DatabaseComms } from '../../context'
import type { CommonFields } from '../Fields'

const QUIET_TIME = 100
/** Characters. */
const TEXT_IN_MESSAGE = 400_000

/** Gathers what the window's store has to hear, so that thousands of changes arrive as a few messages. */
export class StoreBatch {
  private updates: { id: string }[] = []
  private deletes: string[] = []
  private readonly flushWhenQuiet = debounce(() => this.flush(), QUIET_TIME)
  private readonly sendInTurn = createTurns()

  constructor(
    private readonly comms: Pick<DatabaseComms, 'emit' | 'invoke'>,
    private readonly entity: string,
    private readonly batchSize: number,
  ) {}

  update({ mdContent: _mdContent, ...fields }: CommonFields): void {
    this.updates.push(fields)
    this.schedule()
  }

  delete(id: string): void {
    // An earlier change that was sent after the deletion would bring the record back.
    this.updates = this.updates.filter(record => record.id !== id)
    this.deletes.push(id)
    this.schedule()
  }

  private schedule(): void {
    if (Math.max(this.updates.length, this.deletes.length) > this.batchSize) this.flush()
    this.flushWhenQuiet()
  }

  /** Deletions go first, since a record may have been made again. Each batch waits for the one before it. */
  private flush(): void {
    const { deletes, updates } = this
    this.deletes = []
    this.updates = []
    void this.sendInTurn(async () => {
      if (deletes.length > 0) await this.sendDeletes(deletes)
      for (const piece of inPieces(updates)) this.comms.emit('store', `dispatch:${this.entity}/indexedDBUpdate`, piece)
    })
  }

  private async sendDeletes(ids: string[]): Promise<void> {
    try {
      await this.comms.invoke('store', `dispatch:${this.entity}/indexedDBDelete`, ids)
    } catch (error) {
      console.error(`The store was not told that records of ${this.entity} are deleted`, error)
    }
  }
}

/** The window cannot paint while it takes in a message, so large ones are sent in pieces. */
function inPieces<Row extends { id: string; content?: unknown }>(records: Row[]): Row[][] {
  const pieces: Row[][] = []
  let room = 0
  for (const record of records) {
    if (room <= 0) {
      pieces.push([])
      room = TEXT_IN_MESSAGE
    }
    pieces.at(-1)!.push(record)
    if (typeof record.content === 'string') room -= record.content.length
  }
  return pieces
}
