import { folderOf, pathCandidates, type FolderEntry, type Separator } from '@/shared/vaultFolder'

/** Files and folders that belong to no record yet. */
export interface FreeFiles {
  /** By the ids of the records that had them before (`FileOwner`). */
  owned: Map<string, FolderEntry>
  /** The others, by their paths. */
  named: Map<string, FolderEntry>
}

/**
 * The file that a record had before, or those that one of this name may have: "Trip.md", "Trip 1.md" and so on. Of these
 * the first is the one with exactly this name, which a person can have chosen although not every system allows it.
 */
export function listNamed(
  free: FreeFiles,
  id: string,
  base: string | null,
  name: string,
  extension: string,
  sep: Separator,
): FolderEntry[] {
  const owned = free.owned.get(id)
  if (owned || !base) return owned ? [owned] : []
  const named: FolderEntry[] = []
  const own = free.named.get(folderOf(base, sep) + sep + name + extension)
  if (own) named.push(own)
  let misses = 0
  for (const path of pathCandidates(base, extension, sep)) {
    const entry = free.named.get(path)
    if (entry && entry !== own) named.push(entry)
    // Numbers can be missing in between, for example those of files that have their records already.
    if (!entry && ++misses > MOST_MISSES) return named
  }
  return named
}

const MOST_MISSES = 20
