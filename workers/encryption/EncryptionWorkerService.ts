import { WorkerService } from '@/shared/bus'
import { ServiceKey } from '@/shared/constants'

export class EncryptionWorkerService extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.ENCRYPTION
  override invokeTimeout = 20_000
}
