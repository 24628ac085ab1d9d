import type { AdapterKey, CommsFunctions, Operation, PayloadOf, ReplyOf, ServiceRequests } from '@/shared/bus'
import type { RuntimeConfig } from '@/shared/config'

/** The window's own services answer this worker in a record, other workers answer as they are. */
type AnswerOf<Key extends keyof ServiceRequests, Name extends Operation<Key>> = Key extends AdapterKey
  ? { payload: ReplyOf<Key, Name> }
  : ReplyOf<Key, Name>

export interface DatabaseComms extends Omit<CommsFunctions, 'invoke'> {
  invoke<Key extends keyof ServiceRequests, Name extends Operation<Key>>(
    service: Key,
    operation: Name,
    payload: PayloadOf<Key, Name>,
    transfer?: Transferable[],
    timeout?: number,
  ): Promise<AnswerOf<Key, Name>>
}

/**
 * What the parts of this worker offer each other, under the names by which everything asks for them.
 * `DatabaseController.ts` fills the table, so that the rooms below it know names and not each other.
 */
export interface DatabaseServices {}

/** What everything inside the database worker is given. */
export interface WorkerContext extends DatabaseComms {
  $config: RuntimeConfig
  /**
   * The controller with its repositories. As the source of a change, "device" means something else: the vault folder.
   */
  $deviceService: DatabaseServices
}
