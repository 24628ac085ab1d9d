import type { SyncNode } from '../../layer/changeLog/SyncNode'
import type { Database } from '../../layer/Database'
import { reportUnlessClosed } from '../../layer/errors'
import { SYNC_NODES } from '../../layer/schema'
import { applyRemoteChanges } from '../changeSets/applyRemoteChanges'
import type { Position, Reading } from '../changeSets/changes'
import { readLocalChanges, startUpload } from '../changeSets/readLocalChanges'
import type { ApplyIncoming, ISyncProtocol, PersistedContext } from './ISyncProtocol'

const FAR_BEHIND = 100

/**
 * The backend as a reader of the change log: up to which revision it has got the changes, and what its protocol
 * remembers.
 */
export class RemoteNode {
  readonly context: PersistedContext

  private constructor(
    private readonly database: Database,
    readonly row: SyncNode,
    private readonly protocol: Pick<ISyncProtocol, 'tables' | 'slice'>,
  ) {
    this.context = { ...row.syncContext, nodeID: row.id, save: () => this.save() }
  }

  /**
   * The node of an address. All of a database are made together; one that a new version of the application adds goes on
   * from where the others are.
   */
  static async open(
    database: Database,
    url: string,
    protocols: ReadonlyMap<string, ISyncProtocol>,
  ): Promise<RemoteNode> {
    const rows = await database.write([SYNC_NODES], {}, async transaction => {
      const nodes = transaction.table<SyncNode>(SYNC_NODES)
      const [first, ...others] = await nodes.listByIndex('type', ['remote'])
      const known = new Set([first, ...others].map(node => node?.url))
      const { id: _id, ...start } = first ?? createRow()
      for (const address of protocols.keys()) {
        if (!known.has(address)) await nodes.put({ ...start, url: address } as SyncNode)
      }
      return nodes.listByIndex('url', [url])
    })
    return new RemoteNode(database, rows[0]!, protocols.get(url)!)
  }

  /** Does nothing when the node was deleted meanwhile. */
  async save(): Promise<void> {
    const { save: _save, ...syncContext } = this.context
    await this.database.write([SYNC_NODES], {}, transaction =>
      transaction.table<SyncNode>(SYNC_NODES).update(this.row.id, { ...this.row, syncContext }),
    )
  }

  /** Reads the next changes for the backend. Changes that do not concern it are skipped. */
  async read(): Promise<Reading> {
    // Stored before the first upload begins. If that is interrupted, later changes are still sent as changes.
    if (this.row.myRevision < 0 && !this.row.dbUploadState) {
      await this.accept({ dbUploadState: await startUpload(this.database, this.protocol.tables) })
    }
    for (;;) {
      const reading = await readLocalChanges(this.database, this.row, this.protocol)
      const { myRevision = this.row.myRevision } = reading.position
      if (reading.changes.length > 0 || myRevision <= this.row.myRevision) return reading
      await this.accept(reading.position)
    }
  }

  /** Moves past changes that do not concern the backend, so that old ones can be deleted from the log. */
  passOver(revision = 0): void {
    if (revision < this.row.myRevision + FAR_BEHIND) return
    this.accept({ myRevision: revision }).catch(reportUnlessClosed('A sync node does not follow the change log'))
  }

  /** Notes that the backend has got everything up to this position, unless it is further already. */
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

function createRow(): Omit<SyncNode, 'id'> & { id?: number } {
  return { type: 'remote', myRevision: -1, dbUploadState: null }
}
