import type { Platform } from '@/shared/config'
import type { SyncStatusCode } from '@/shared/constants'
import { SYNC_NODES } from '../schema'
import type { WriteTransaction } from '../Transaction'

/** A node that was silent for longer than this may be dead. */
const LONGEST_SILENCE = 25_000

/** Whoever reads the change log: an open instance of the database, or a remote endpoint. */
export interface SyncNode {
  id: number
  /** Up to here the changes have been delivered; -1 for an endpoint that has nothing yet. */
  myRevision: number
  type: 'local' | 'remote'
  lastHeartBeat: number
  /** When a silent node may be deleted; 1 for one that has closed. */
  deleteTimeStamp: number | null
  /** 1 for the instance that runs the sync connections. */
  isMaster: 0 | 1
  url?: string
  syncContext?: Record<string, unknown>
  status?: SyncStatusCode
  dbUploadState?: UploadState | null
}

/** How far the first upload of a whole database has come. */
export interface UploadState {
  tablesToUpload: string[]
  currentTable: string
  currentKey: string | null
  localBaseRevision: number
}

export function isSilent(node: SyncNode): boolean {
  return node.lastHeartBeat < Date.now() - LONGEST_SILENCE
}

/** Stores a new instance of the database, which reads on from the given revision, and settles who is master. */
export async function joinAsLocalNode(
  transaction: WriteTransaction,
  myRevision: number,
  platform: Platform,
): Promise<SyncNode> {
  const nodes = transaction.table<SyncNode>(SYNC_NODES)
  const node: Omit<SyncNode, 'id'> = {
    myRevision,
    type: 'local',
    lastHeartBeat: Date.now(),
    deleteTimeStamp: null,
    isMaster: 1,
  }

  for (const master of await nodes.listByIndex('isMaster', [1])) {
    // On the desktop there is one window: an older instance is what is left of the last run.
    if (platform === 'desktop' || isSilent(master)) await nodes.put({ ...master, isMaster: 0 })
    else node.isMaster = 0
  }
  const id = (await nodes.put(node as SyncNode)) as number
  return { ...node, id }
}

/** Says that a node has closed: the next clean-up of another instance deletes it. */
export function asClosed(node: SyncNode): SyncNode {
  return { ...node, deleteTimeStamp: 1, lastHeartBeat: 0 }
}
