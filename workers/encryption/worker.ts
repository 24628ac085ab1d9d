import { EncryptionWorkerService } from './EncryptionWorkerService'

new EncryptionWorkerService()
