import { WorkerService } from '@/shared/bus'
import { ServiceKey } from '@/shared/constants'

/** Seals and opens lists of records, so that the database stays free for the window meanwhile. */
export class EncryptionWorkerService extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.ENCRYPTION
  override invokeTimeout = 20_000

  /** Loaded with the first request, which for most people never comes. */
  private operations: Promise<Partial<Record<string, (payload: never) => unknown>>> | undefined

  override async processMessage(operation: string, payload: unknown): Promise<unknown> {
    this.operations ??= import('@/shared/encryption').then(kit => kit.createEncryptionOperations())
    return (await this.operations)[operation]?.(payload as never) ?? {}
  }
}
