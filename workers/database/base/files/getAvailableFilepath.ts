import { pathCandidates, pathKey, type ReservedPaths } from '@/shared/vaultFolder'
import type { WorkerContext } from '../../context'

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
