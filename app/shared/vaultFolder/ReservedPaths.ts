/**
 * The paths of a vault that are in use or promised. macOS and Windows see "Ideas" and "ideas" as one file, and the
 * two ways to write "é" as well, so all of them count as the same.
 */
export class ReservedPaths {
  private readonly keys = new Set<string>()

  constructor(paths: Iterable<string> = []) {
    for (const path of paths) this.keys.add(pathKey(path))
  }

  has(path: string): boolean {
    return this.keys.has(pathKey(path))
  }

  /** False when someone else has the path already. */
  reserve(path: string): boolean {
    const key = pathKey(path)
    if (this.keys.has(key)) return false
    this.keys.add(key)
    return true
  }

  release(path: string): void {
    this.keys.delete(pathKey(path))
  }
}

export function pathKey(path: string): string {
  return path.normalize('NFC').toLowerCase()
}

/** Where the system ignores case, a file that became "trip.md" is still found as "Trip.md". */
export function differsInCaseAlone(path: string, other: string): boolean {
  return path !== other && pathKey(path) === pathKey(other)
}
