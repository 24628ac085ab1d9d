import { FileFailureCode, type FileOutcome, type VaultFolderOperation } from '@/shared/vaultFolder'
import type { Logger } from '../log/scopedLogger'

const writing = 'error writing entity'
const configuring = 'error writing project config'

const operations: Partial<Record<VaultFolderOperation, string>> = {
  'entity:create': writing,
  'entity:createBatch': writing,
  'entity:update': writing,
  'entity:updateBatch': writing,
  'entity:delete': 'trash',
  'project:create': configuring,
  'project:createBatch': configuring,
  'project:update': configuring,
  'project:delete': 'trash',
  'attachment:create': writing,
  'attachment:createBatch': writing,
  'attachment:move': 'rename',
  'attachment:copy': 'copy',
  'attachment:delete': 'trash',
  'image:save': writing,
  'image:delete': 'trash',
}

/** Whoever asked hears what went wrong and tries again. Here it stands for those who look for the reason. */
export function logFailures(log: Logger, channel: VaultFolderOperation, answer: unknown): void {
  const operation = operations[channel]
  if (!operation) return
  for (const { failure } of [answer].flat() as FileOutcome[]) {
    // A disk that is not plugged in is no fault.
    if (failure && failure.code !== FileFailureCode.UNAVAILABLE) log.error(operation, failure.message)
  }
}
