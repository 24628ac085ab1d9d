interface Place {
  id: string
  /** From the last folder to the first; the file's own name is the key that leads here. */
  folders: string[]
}

/**
 * Finds records by the end of their path: "Plan.md", "Work/Plan.md". Few files share a name, so the names lead to
 * short lists, and these are compared folder by folder.
 */
export class PathTrie {
  private readonly placesByName = new Map<string, Place[]>()

  /** On Windows links are written with "/" too. */
  constructor(private readonly sep: string) {}

  /** An address is no path: it is found as a whole or not at all. */
  add(path: string, id: string, split = true): void {
    const [name, ...folders] = this.reversedSegments(path, split)
    if (!name) return
    const places = this.placesByName.get(name)
    if (!places) this.placesByName.set(name, [{ id, folders }])
    else if (!places.some(place => place.id === id && isSamePath(place.folders, folders))) places.push({ id, folders })
  }

  /** The ids of all whose path ends with this one, in the order in which they were added. */
  find(path: string, split = true): string[] {
    const [name, ...folders] = this.reversedSegments(path, split)
    return name ? idsOf(this.placesEndingWith(name, folders)) : []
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
    const places = this.placesByName.get(name) ?? []
    return folders.length ? places.filter(place => folders.every((folder, at) => place.folders[at] === folder)) : places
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

function isSamePath(one: string[], other: string[]): boolean {
  return one.length === other.length && one.every((folder, at) => folder === other[at])
}
