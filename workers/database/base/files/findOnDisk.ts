import { stringHash } from '@/shared/stringHash'
import type { WorkerContext } from '../../context'
import { pathOf } from '../Fields'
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
  const hasText = attempts.some(({ textHash }) => textHash !== undefined)
  const found = hasText ? await findText(context, attempts) : await findPlace(context, pathOf(onDisk), attempts)
  return found ? { ...onDisk, id: recordId, vaultId, ...found } : onDisk
}

/** A file with another text than we wrote belongs to somebody else. */
async function findText(context: WorkerContext, attempts: Attempt[]): Promise<object | null> {
  for (const { filepath, textHash } of attempts.toReversed()) {
    const { payload: file } = await context.invoke('deviceService', 'entity:read', { filepath })
    if (!file.failure && stringHash(file.content) === textHash) return { filepath, mdContent: file.content }
  }
  return null
}

/**
 * A picture or directory leaves nothing behind when it is moved, so it is at the first of its places. What lies at a later
 * one as well can be something else, such as the directory of a deleted folder in which there was still a file.
 */
async function findPlace(context: WorkerContext, start: string | null, attempts: Attempt[]): Promise<object | null> {
  for (const filepath of [start, ...attempts.map(attempt => attempt.filepath)]) {
    const isThere = filepath && (await context.invoke('deviceService', 'entity:exists', { filepath })).payload
    if (isThere) return attempts.findLast(attempt => attempt.filepath === filepath) ?? null
  }
  return null
}
