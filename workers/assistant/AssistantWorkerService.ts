import { WorkerService } from '@/shared/bus'
import { ServiceKey } from '@/shared/constants'

export class AssistantWorkerService extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.ASSISTANT
}
