import type { RuntimeConfig } from '@/shared/config'
import { pathCandidates, pathKey, type ReservedPaths } from '@/shared/vaultFolder'

interface Disk extends Pick<RuntimeConfig, 'sep' | 'os'> {
  fileExists: (path: string) => Promise<boolean>
}

/**
 * The first free path for a name, such as "Trip.md", "Trip 1.md" or "Trip 2.md", which is reserved in `taken`. Paths
 * that the record has itself (`own`) count as free, so a page keeps its name, or gets a lower number when one became
 * free.
 */
export async function getAvailableFilepath(
  { sep, os, fileExists }: Disk,
  base: string,
  own: readonly string[],
  taken: ReservedPaths,
  extension: string,
  wanted?: number | null,
): Promise<string> {
  const ignoresCase = os !== 'linux'
  const ownKeys = own.map(pathKey)

  const candidates = pathCandidates(base, extension, sep, wanted)
  for (;;) {
    const candidate = candidates.next().value
    const isOwn = ownKeys.includes(pathKey(candidate))
    // "trip.md" becomes "Trip.md": where the system ignores case, the file that is found there is the record's own.
    const isItself = own.includes(candidate) || (isOwn && ignoresCase)
    if (!isItself && ((!isOwn && taken.has(candidate)) || (await fileExists(candidate)))) continue
    if (taken.reserve(candidate) || isOwn) return candidate
  }
}
