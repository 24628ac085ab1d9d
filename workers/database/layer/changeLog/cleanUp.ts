import type { Connection } from '../Connection'
import { CHANGES, NODE_MESSAGES, SYNC_NODES } from '../schema'
import type { NodeMessage } from './NodeMessages'
import type { SyncNode } from './SyncNode'
import { listLivingThreads } from './threadLocks'

const CHANGES_AT_ONCE = 100

/** Removes the instances whose threads are gone, with what was said to them and what they have asked. */
export async function removeDeadNodes(connection: Connection, own: SyncNode): Promise<void> {
  const nodes = await connection.read([SYNC_NODES], transaction =>
    transaction.table<SyncNode>(SYNC_NODES).listByIndex('type', ['local']),
  )
  const others = nodes.filter(({ id }) => id !== own.id)
  if (others.length === 0) return

  // Asked after the reading: a thread has its lock before it has an instance.
  const living = await listLivingThreads()
  const dead = new Set(others.filter(({ thread }) => !living.has(thread)).map(({ id }) => id))
  if (dead.size === 0) return
  await connection.write([SYNC_NODES, NODE_MESSAGES], {}, async transaction => {
    await transaction.table(SYNC_NODES).deleteMany([...dead])
    const messages = transaction.table<NodeMessage>(NODE_MESSAGES)
    const isLost = ({ sender, destinationNode }: NodeMessage) => dead.has(sender) || dead.has(destinationNode)
    await messages.deleteMany((await messages.list()).filter(isLost).map(({ id }) => id))
  })
}

/** Deletes changes that every node has passed, a few at a time. True when more may be left. */
export async function deleteSomeOldChanges(connection: Connection): Promise<boolean> {
  const { result } = await connection.write([SYNC_NODES, CHANGES], {}, async transaction => {
    const revisions = (await transaction.table<SyncNode>(SYNC_NODES).list()).map(node => node.myRevision)
    if (revisions.length === 0) return 0
    return transaction.table(CHANGES).deleteBelow(Math.min(...revisions), CHANGES_AT_ONCE)
  })
  return result === CHANGES_AT_ONCE
}
