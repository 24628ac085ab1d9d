import { WorkerService } from '@/shared/bus'
import { ServiceKey } from '@/shared/constants'

export class SearchWorkerService extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.SEARCH
  override invokeTimeout = 10_000
}
