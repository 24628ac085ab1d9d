import type { SyncNode } from '../../layer/changeLog/SyncNode'
import type { Database } from '../../layer/Database'
import { CHANGES, SYNC_NODES } from '../../layer/schema'
import type { OutgoingChange } from '../changeSets/changes'
import { readChangesSince } from '../changeSets/readChangesSince'

/** The changes of this device that the cloud has not accepted, while more are being made. */
export class UnsentChanges {
  private readonly changes = new Map<string, OutgoingChange>()
  private lastRevision: number | undefined

  constructor(
    private readonly database: Database,
    private readonly nodeId: number,
    private readonly tables: readonly string[],
  ) {}

  /** By `recordKey`, as they are now. Each time only what is new in the log is read. */
  read(): Promise<ReadonlyMap<string, OutgoingChange>> {
    const { nodeId, tables } = this
    return this.database.read([SYNC_NODES, CHANGES], async transaction => {
      const node = await transaction.table<SyncNode>(SYNC_NODES).get(nodeId)
      const after = this.lastRevision ?? node?.dbUploadState?.localBaseRevision ?? node?.myRevision ?? 0
      this.lastRevision = (await readChangesSince(transaction, { after, tables }, this.changes)).lastRevision
      return this.changes
    })
  }
}
