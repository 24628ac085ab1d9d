import { asClosed, type SyncNode } from '../../layer/changeLog/SyncNode'
import type { Database } from '../../layer/Database'
import { reportUnlessClosed } from '../../layer/errors'
import { SYNC_NODES } from '../../layer/schema'

/**
 * A tab that is closed or reloaded cannot say so, and its silence would be noticed only after a minute without sync. So
 * every instance holds a lock for as long as it lives, and the others queue for that of the master. Answers how to stop.
 */
export function watchMaster(database: Database): () => void {
  const { localNode } = database.changeLog
  const locks = (globalThis.navigator as Partial<typeof navigator> | undefined)?.locks
  if (!localNode || !locks) return () => {}

  const stopped = new AbortController()
  const { signal } = stopped
  const lockOf = ({ id }: SyncNode) => `${database.name} node ${id}`
  const untilStopped = new Promise(resolve => signal.addEventListener('abort', resolve))

  const follow = async () => {
    while (!localNode.isMaster) {
      const [master] = await database.table<SyncNode>(SYNC_NODES).listByIndex('isMaster', [1])
      if (!master || master.id === localNode.id) return
      await locks.request(lockOf(master), { signal }, async () => {
        await database.write([SYNC_NODES], {}, transaction =>
          transaction.table<SyncNode>(SYNC_NODES).update(master.id, asClosed(master)),
        )
        await database.changeLog.cleanUp()
      })
    }
  }
  Promise.all([locks.request(lockOf(localNode), () => untilStopped), follow()]).catch((error: unknown) => {
    if (!signal.aborted) reportUnlessClosed(`The master of database ${database.name} is not watched`)(error)
  })
  return () => stopped.abort()
}
