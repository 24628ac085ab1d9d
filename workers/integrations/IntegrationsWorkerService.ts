import { WorkerService } from '@/shared/bus'
import { ServiceKey } from '@/shared/constants'

export class IntegrationsWorkerService extends WorkerService {
  override serviceKey: ServiceKey = ServiceKey.INTEGRATIONS
}
