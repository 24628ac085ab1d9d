import type { Vault } from '@/shared/records'
import type { ReservedPaths } from '@/shared/vaultFolder'
import { pathCandidates, pathKey } from '@/shared/vaultFolder'
import type { WorkerContext } from '../../context'
import type { Fields, RecordFiles } from '../RecordFiles'

/** The record's path in the vault folder: the one it has, or a free one named after it. */
export async function createFilePath<Row extends { id: string }>(
  repository: RecordFiles<Row>,
  stored: Row | null,
  record: Fields<Row>,
  writeToDevice: boolean,
  vault: Vault,
  taken: ReservedPaths,
): Promise<string | null> {
  const current = pathOf(record) ?? pathOf(stored)
  const base = await repository.createFilepathBase(stored, record, writeToDevice, vault)
  if (!base || base === current) return current
  const own = repository.ownPaths(vault.id, record.id, current)
  return repository.getAvailableFilepath(base, own, taken, repository.fileExtension)
}

/**
 * The first free name: plain, else with the lowest free number. A record's own paths are free for it, and a lower free
 * one is preferred. The path is reserved in `taken`.
 */
export async function getAvailableFilepath(
  context: WorkerContext,
  base: string,
  own: readonly string[],
  taken: ReservedPaths,
  extension: string,
): Promise<string> {
  const { sep, os } = context.$config
  const ignoresCase = os !== 'linux'
  const ownKeys = own.map(pathKey)

  const candidates = pathCandidates(base, extension, sep)
  for (;;) {
    const candidate = candidates.next().value
    const isOwn = ownKeys.includes(pathKey(candidate))
    // Where only the letters' case changes, the file in the way is the record's own if the system ignores case.
    const isItself = own.includes(candidate) || (isOwn && ignoresCase)
    if (!isItself && ((!isOwn && taken.has(candidate)) || (await fileExists(context, candidate)))) continue
    if (taken.reserve(candidate) || isOwn) return candidate
  }
}

async function fileExists(context: WorkerContext, filepath: string): Promise<boolean> {
  return (await context.invoke('deviceService', 'entity:exists', { filepath })).payload
}

function pathOf(record: object | null): string | null {
  return (record as { filepath?: string | null } | null)?.filepath || null
}
