import { stringHash } from '@/shared/stringHash'
import type { WorkerContext } from '../../context'
import type { Attempt, OwedWrite } from './owedWrites'

/**
 * After a crash in the middle of a write nobody knows whether the file was written. Looks for the file of each attempt
 * and answers the record as its file has it. A renamed file that was not found this way would be imported as a second
 * page.
 */
export async function findOnDisk(
  context: WorkerContext,
  vaultId: string,
  { recordId, onDisk, attempts = [] }: OwedWrite,
): Promise<OwedWrite['onDisk']> {
  for (const attempt of attempts.toReversed()) {
    const found = await findAttempt(context, attempt)
    if (found) return { ...onDisk, id: recordId, vaultId, ...found }
  }
  return onDisk
}

/** A file with another text than we wrote belongs to somebody else. */
async function findAttempt(context: WorkerContext, { filepath, textHash, updatedAt }: Attempt): Promise<object | null> {
  if (textHash === undefined) {
    const { payload: exists } = await context.invoke('deviceService', 'entity:exists', { filepath })
    return exists ? { filepath, updatedAt } : null
  }
  const { payload: file } = await context.invoke('deviceService', 'entity:read', { filepath })
  return !file.failure && stringHash(file.content) === textHash ? { filepath, mdContent: file.content } : null
}
