import type { Vault } from '@/shared/records'
import type { WorkerContext } from '../context'
import type { DeviceLoader } from './DeviceLoader'
import type { ImportProgress } from './ImportProgress'

/** What every step of an import works with. */
export interface ImportTools {
  context: WorkerContext
  vault: Vault
  loader: DeviceLoader
  reporter: ImportProgress
  /** Files in one request to the host. */
  batchSize: number
  /** Texts are converted again although their pages have them already. */
  readsAnew?: boolean
}
