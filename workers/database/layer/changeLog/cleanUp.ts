import type { Connection } from '../Connection'
import { CHANGES, NODE_MESSAGES, SYNC_NODES } from '../schema'
import type { WriteTransaction } from '../Transaction'
import type { NodeMessage } from './NodeMessages'
import { isSilent, type SyncNode } from './SyncNode'

/** How long a node under suspicion has to show a sign of life. */
const GRACE = 23_000
const CHANGES_AT_ONCE = 100

/** Removes dead instances. Whoever finds a dead master takes its place; true tells that it did. */
export async function removeDeadNodes(connection: Connection, own: SyncNode): Promise<boolean> {
  const { result } = await connection.write([SYNC_NODES, CHANGES, NODE_MESSAGES], {}, async transaction => {
    const nodes = transaction.table<SyncNode>(SYNC_NODES)
    const silent = (await nodes.listByIndex('type', ['local'])).filter(node => node.id !== own.id && isSilent(node))
    const dead = silent.filter(node => node.deleteTimeStamp !== null && node.deleteTimeStamp < Date.now())

    for (const node of silent) {
      if (node.deleteTimeStamp === null) await nodes.put({ ...node, deleteTimeStamp: Date.now() + GRACE })
    }
    for (const node of dead) {
      await nodes.delete(node.id)
      await inheritMessages(transaction, node.id, own.id)
    }
    const takesOver = dead.some(node => node.isMaster === 1)
    if (takesOver) await nodes.update(own.id, { isMaster: 1 })
    return takesOver
  })
  return result
}

/** Whoever waits for an answer of a dead instance gets it from the one that is left. */
async function inheritMessages(transaction: WriteTransaction, from: number, to: number): Promise<void> {
  const messages = transaction.table<NodeMessage>(NODE_MESSAGES)
  for (const message of await messages.listByIndex('destinationNode', [from])) {
    if (message.wantReply) await messages.put({ ...message, destinationNode: to })
    else await messages.delete(message.id)
  }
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
