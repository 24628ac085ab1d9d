import type { AdapterKey, CommsFunctions, Operation, PayloadOf, ReplyOf, ServiceRequests } from '@/shared/bus'
import type { RuntimeConfig } from '@/shared/config'
import type { DatabaseController } from './DatabaseController'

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

/** What everything inside the database worker is given. */
export interface WorkerContext extends DatabaseComms {
  $config: RuntimeConfig
  /**
   * The controller with its repositories. As the source of a change, "device" means something else: the vault folder.
   */
  $deviceService: DatabaseController
}
