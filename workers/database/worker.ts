import { DatabaseWorker } from './DatabaseWorker'

new DatabaseWorker()
