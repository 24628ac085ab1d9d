import { pathKey } from '@/shared/vaultFolder'

/** "Work/2024/Plan.md" has the name "Plan.md" and the folders "2024" and "Work". */
interface Path {
  name: string
  folders: string[]
}

/** A path and the record that has it. */
interface Entry extends Path {
  id: string
}

/**
 * Finds records by the end of their path: "Plan.md", "Work/Plan.md". Few files share a name, so the names lead to
 * short lists, and these are compared folder by folder.
 */
export class PathTrie {
  /** The keys do not tell small letters from capitals: "plan.md" and "Plan.md" have the same. */
  private readonly entriesByName = new Map<string, Entry[]>()

  constructor(private readonly sep: string) {}

  /** An address on the web is no path. With `split` off it is found as a whole or not at all. */
  add(path: string, id: string, split = true): void {
    const [name, ...folders] = this.reversedSegments(path, split)
    if (!name) return
    const entry = { id, name, folders }
    const entries = this.entriesByName.get(pathKey(name))
    if (!entries) this.entriesByName.set(pathKey(name), [entry])
    else if (!entries.some(known => known.id === id && isSamePath(known, entry))) entries.push(entry)
  }

  remove(path: string): void {
    const [name = '', ...folders] = this.reversedSegments(path, true)
    const entries = this.entriesByName.get(pathKey(name)) ?? []
    const others = entries.filter(entry => !isSamePath(entry, { name, folders }))
    this.entriesByName.set(pathKey(name), others)
  }

  /**
   * The ids of all records whose path ends with this one, in the order in which they were added. If there is none,
   * those whose path differs only in case.
   */
  find(path: string, split = true): string[] {
    const [name, ...folders] = this.reversedSegments(path, split)
    if (!name) return []
    const exact = idsOf(this.entriesEndingWith(name, folders))
    if (exact.length > 0 || !split) return exact
    const keys = folders.map(pathKey)
    const entries = this.entriesByName.get(pathKey(name)) ?? []
    return idsOf(entries.filter(entry => keys.every((key, at) => pathKey(entry.folders[at] ?? '') === key)))
  }

  /** The shortest end of the path that only one record has. */
  findSingle(path: string): string {
    const [name, ...folders] = this.reversedSegments(path, true)
    if (!name) return ''
    let depth = 0
    while (depth < folders.length && idsOf(this.entriesEndingWith(name, folders.slice(0, depth))).length > 1) depth++
    return [name, ...folders.slice(0, depth)].reverse().join(this.sep)
  }

  private entriesEndingWith(name: string, folders: string[]): Entry[] {
    const entries = this.entriesByName.get(pathKey(name)) ?? []
    return entries.filter(entry => entry.name === name && folders.every((folder, at) => entry.folders[at] === folder))
  }

  private reversedSegments(path: string, split: boolean): string[] {
    if (!split) return [path]
    // On Windows links are written with "/" too.
    const segments = path.split(this.sep === '\\' ? /[\\/]/ : '/')
    return segments.filter(segment => segment !== '').reverse()
  }
}

function idsOf(entries: Entry[]): string[] {
  return entries.length > 1 ? [...new Set(entries.map(entry => entry.id))] : entries.map(entry => entry.id)
}

function isSamePath(one: Path, other: Path): boolean {
  if (one.name !== other.name || one.folders.length !== other.folders.length) return false
  return one.folders.every((folder, at) => folder === other.folders[at])
}
