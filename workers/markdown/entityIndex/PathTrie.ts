import { pathKey } from '@/shared/vaultFolder'

interface Place {
  id: string
  name: string
  /** From the last folder to the first. */
  folders: string[]
}

/**
 * Finds records by the end of their path: "Plan.md", "Work/Plan.md". Few files share a name, so the names lead to
 * short lists, and these are compared folder by folder.
 */
export class PathTrie {
  /** By the names as file systems compare them that ignore case. */
  private readonly placesByName = new Map<string, Place[]>()

  /** On Windows links are written with "/" too. */
  constructor(private readonly sep: string) {}

  /** An address is no path: it is found as a whole or not at all. */
  add(path: string, id: string, split = true): void {
    const [name, ...folders] = this.reversedSegments(path, split)
    if (!name) return
    const place = { id, name, folders }
    const places = this.placesByName.get(pathKey(name))
    if (!places) this.placesByName.set(pathKey(name), [place])
    else if (!places.some(known => known.id === id && isSamePath(known, place))) places.push(place)
  }

  /**
   * The ids of all whose path ends with this one, in the order in which they were added. Where there is none, those whose
   * path differs in case alone.
   */
  find(path: string, split = true): string[] {
    const [name, ...folders] = this.reversedSegments(path, split)
    if (!name) return []
    const exact = idsOf(this.placesEndingWith(name, folders))
    if (exact.length > 0 || !split) return exact
    const keys = folders.map(pathKey)
    const places = this.placesByName.get(pathKey(name)) ?? []
    return idsOf(places.filter(place => keys.every((key, at) => pathKey(place.folders[at] ?? '') === key)))
  }

  /** As much of the path's end as it takes to name one record only. */
  findSingle(path: string): string {
    const [name, ...folders] = this.reversedSegments(path, true)
    if (!name) return ''
    let depth = 0
    while (depth < folders.length && idsOf(this.placesEndingWith(name, folders.slice(0, depth))).length > 1) depth++
    return [name, ...folders.slice(0, depth)].reverse().join(this.sep)
  }

  private placesEndingWith(name: string, folders: string[]): Place[] {
    const places = this.placesByName.get(pathKey(name)) ?? []
    return places.filter(place => place.name === name && folders.every((folder, at) => place.folders[at] === folder))
  }

  private reversedSegments(path: string, split: boolean): string[] {
    if (!split) return [path]
    const segments = path.split(this.sep === '\\' ? /[\\/]/ : '/')
    return segments.filter(segment => segment !== '').reverse()
  }
}

function idsOf(places: Place[]): string[] {
  return places.length > 1 ? [...new Set(places.map(place => place.id))] : places.map(place => place.id)
}

function isSamePath(one: Place, other: Place): boolean {
  if (one.name !== other.name || one.folders.length !== other.folders.length) return false
  return one.folders.every((folder, at) => folder === other.folders[at])
}
