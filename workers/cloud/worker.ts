import { CloudWorkerService } from './CloudWorkerService'

new CloudWorkerService()
