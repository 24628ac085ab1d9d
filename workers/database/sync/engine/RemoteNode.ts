import type { SyncNode } from '../../layer/changeLog/SyncNode'
import type { Database } from '../../layer/Database'
import { SYNC_NODES } from '../../layer/schema'
import { applyRemoteChanges } from '../changeSets/applyRemoteChanges'
import type { Position, Reading } from '../changeSets/changes'
import { readLocalChanges, startUpload } from '../changeSets/readLocalChanges'
import type { ApplyIncoming, PersistedContext } from './ISyncProtocol'

/** An endpoint as a reader of the change log: how far it has come, and what its protocol remembers. */
export class RemoteNode {
  readonly context: PersistedContext

  private constructor(
    private readonly database: Database,
    readonly row: SyncNode,
  ) {
    this.context = { ...row.syncContext, nodeID: row.id, save: () => this.save() }
  }

  /** The node of an address, which is made when there is none. */
  static async open(database: Database, url: string): Promise<RemoteNode> {
    const row = await database.write([SYNC_NODES], {}, async transaction => {
      const nodes = transaction.table<SyncNode>(SYNC_NODES)
      const [known] = await nodes.listByIndex('url', [url])
      const node = known ?? (createRow(url) as SyncNode)
      return { ...node, id: known?.id ?? ((await nodes.put(node)) as number) }
    })
    return new RemoteNode(database, row)
  }

  /** A node that was deleted stays so, whoever still holds it. */
  async save(): Promise<void> {
    const { save: _save, ...syncContext } = this.context
    await this.database.write([SYNC_NODES], {}, transaction =>
      transaction.table<SyncNode>(SYNC_NODES).update(this.row.id, { ...this.row, syncContext }),
    )
  }

  /** Where there is nothing to hand over, the node moves on by itself. */
  async read(limit: number): Promise<Reading> {
    // Stored at once: whatever is changed from here on is handed over as a change, however often the upload begins.
    if (this.row.myRevision < 0 && !this.row.dbUploadState) {
      await this.accept({ dbUploadState: await startUpload(this.database) })
    }
    for (;;) {
      const reading = await readLocalChanges(this.database, this.row, limit)
      const { myRevision = this.row.myRevision } = reading.position
      if (reading.changes.length > 0 || myRevision <= this.row.myRevision) return reading
      await this.accept(reading.position)
    }
  }

  /** Remote changes that came since the reading may have moved the node further already. */
  accept(position: Position): Promise<void> {
    const myRevision = Math.max(this.row.myRevision, position.myRevision ?? -1)
    Object.assign(this.row, position, { myRevision })
    return this.save()
  }

  readonly apply: ApplyIncoming = async (changes, alongWith) => {
    await applyRemoteChanges(this.database, this.row, changes, alongWith)
    await this.save().catch((error: unknown) => {
      console.warn('Ledra.Syncable: Unable to save SyncNode after applying remote changes: ', error)
    })
  }
}

function createRow(url: string): Omit<SyncNode, 'id'> {
  return {
    type: 'remote',
    url,
    myRevision: -1,
    dbUploadState: null,
    lastHeartBeat: Date.now(),
    deleteTimeStamp: null,
    isMaster: 0,
  }
}
