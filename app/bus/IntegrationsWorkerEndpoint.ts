import { IntegrationsOperation } from '@/shared/constants'
import { WorkerEndpoint } from './WorkerEndpoint'

export class IntegrationsWorkerEndpoint extends WorkerEndpoint {
  initialized = false

  /** Only the first call reaches the worker. */
  initialize(payload: unknown): Promise<unknown> {
    if (this.initialized) return Promise.resolve()
    this.initialized = true
    return this.invoke(IntegrationsOperation.INITIALIZE, payload)
  }
}
