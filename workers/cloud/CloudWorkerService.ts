import { WorkerService, type PayloadOf, type WindowPort } from '@/shared/bus'
import { CloudOperation, ServiceKey } from '@/shared/constants'
import { CloudService } from './CloudService'
import { createOperations, type CloudOperations } from './operations'

export class CloudWorkerService extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.CLOUD
  override invokeTimeout = 20_000

  /**
   * Resolves when the window has said where the backend is. Requests of other workers can arrive before that, and wait.
   */
  private readonly operations: Promise<CloudOperations>
  private begin!: (operations: CloudOperations) => void

  constructor(window?: WindowPort) {
    super(window)
    this.operations = new Promise(resolve => (this.begin = resolve))
  }

  initialize({ config }: PayloadOf<'cloudService', 'cloud intialize'>): void {
    this.begin(createOperations(new CloudService({ $config: config, ...this.getCommsFunctions() })))
  }

  override async processMessage(operation: string, payload: unknown): Promise<unknown> {
    if (operation === CloudOperation.INITIALIZE) return this.initialize(payload as never)
    const operations: Partial<Record<string, (payload: never) => unknown>> = await this.operations
    return (await operations[operation]?.(payload as never)) ?? {}
  }
}
