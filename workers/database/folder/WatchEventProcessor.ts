import type { WatchEvent } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'

/** Applies what others did in the vault folders to the records, batch by batch. */
export declare class WatchEventProcessor {
  constructor(context: WorkerContext)

  processWatchEvents(batch: { events: WatchEvent[] }): Promise<void>
}
