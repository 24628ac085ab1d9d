import { UtilsWorker } from './UtilsWorker'

new UtilsWorker()
