import { IntegrationsWorkerService } from './IntegrationsWorkerService'

new IntegrationsWorkerService()
