import { stringHash } from '@/shared/stringHash'
import type { WorkerContext } from '../../context'
import type { Attempt, OwedWrite } from './owedWrites'

/**
 * A crash in the middle of a write leaves open whether the file was written. Answers the record as its file has it: a
 * file that no record knew would come in as another page.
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

/** A text that is not ours was written by someone else. */
async function findAttempt(context: WorkerContext, { filepath, textHash }: Attempt): Promise<object | null> {
  if (textHash === undefined) {
    const { payload: exists } = await context.invoke('deviceService', 'entity:exists', { filepath })
    return exists ? { filepath } : null
  }
  const { payload: file } = await context.invoke('deviceService', 'entity:read', { filepath })
  return !file.failure && stringHash(file.content) === textHash ? { filepath, mdContent: file.content } : null
}
