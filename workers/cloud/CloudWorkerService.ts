import { WorkerService } from '@/shared/bus'
import { ServiceKey } from '@/shared/constants'

export class CloudWorkerService extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.CLOUD
  override invokeTimeout = 20_000
}
