import type { Operation, PayloadOf } from '@/shared/bus'
import type {
  CloudEntity,
  CloudRecord,
  CloudResponse,
  LoadedEntity,
  RequestedEntity,
} from '@/shared/bus/requests/cloud'
import { longestTransfer, type DeletionTerms } from '@/shared/cloud/contract'
import type { WorkerContext } from '../../context'

type Reply<Data> = Promise<Partial<CloudResponse<Data>>>

/** The cloud's records of one kind. Each call is one request; what its reply means is for the caller to say. */
export class CloudWrapper {
  constructor(
    private readonly context: WorkerContext,
    readonly entity: CloudEntity,
  ) {}

  retrieve(id: string, vaultId: string): Reply<CloudRecord> {
    return this.ask('retrieve', 'cloud retrieve', { vaultId, id })
  }

  list(vaultId: string, timestamp?: number): Reply<CloudRecord[]> {
    return this.ask('list', 'cloud list', { vaultId, timestamp })
  }

  initialLoad(vaultId: string, requestedEntities: RequestedEntity[]): Reply<LoadedEntity[]> {
    return this.ask('initialLoad', 'cloud initial load', { vaultId, requestedEntities }, longestTransfer)
  }

  initialLoadDeleteChanges(vaultId: string, requestedEntities: RequestedEntity[]): Reply<LoadedEntity[]> {
    return this.ask('initialLoadDeleteChanges', 'cloud initial load delete changes', { vaultId, requestedEntities })
  }

  listDeleteChanges(vaultId: string, timestamp: number): Reply<CloudRecord[]> {
    return this.ask('listDeleteChanges', 'cloud list delete changes', { vaultId, timestamp })
  }

  save(entity: CloudRecord, options: { create: boolean }, vaultId: string): Reply<CloudRecord> {
    return this.ask('save', 'cloud save', { vaultId, options, entity }, longestTransfer)
  }

  updateBatch(entities: CloudRecord[], vaultId: string): Reply<CloudRecord[]> {
    const payload = { entities, vaultId, options: { create: false } }
    return this.ask('updateBatch', 'cloud save batch', payload, longestTransfer)
  }

  createBatch(entities: CloudRecord[], vaultId: string): Reply<CloudRecord[]> {
    const payload = { entities, vaultId, options: { create: true } }
    return this.ask('createBatch', 'cloud save batch', payload, longestTransfer)
  }

  delete(id: string, vaultId: string, terms: DeletionTerms = {}): Reply<unknown> {
    return this.ask('delete', 'cloud delete', { vaultId, id, ...terms })
  }

  private ask<Data>(
    method: string,
    operation: Operation<'cloudService'>,
    payload: object,
    timeout?: number,
  ): Reply<Data> {
    const request = { entity: this.entity, payload, callerContext: `protocol/cloudWrapper ${method}` }
    return this.context.invoke(
      'cloudService',
      operation,
      request as PayloadOf<'cloudService', 'cloud list'>,
      [],
      timeout,
    ) as Reply<Data>
  }
}
