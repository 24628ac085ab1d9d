import { SearchWorkerService } from './SearchWorkerService'

new SearchWorkerService()
