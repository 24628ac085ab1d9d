import { AssistantWorkerService } from './AssistantWorkerService'

new AssistantWorkerService()
