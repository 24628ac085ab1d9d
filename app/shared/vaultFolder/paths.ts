export type Separator = '/' | '\\'

/** The folder in which a file or folder lies. */
export function folderOf(path: string, sep: Separator): string {
  return path.slice(0, Math.max(0, lastSeparator(path, sep)))
}

export function lastSegment(path: string, sep: Separator): string {
  return path.slice(lastSeparator(path, sep) + 1)
}

/**
 * Whether a path lies below a folder, by its text alone. Paths in synced records come from other devices: one that
 * fails here is not to be used.
 */
export function isInsideFolder(path: string, folder: string, sep: Separator): boolean {
  const root = folder.endsWith(sep) ? folder : folder + sep
  if (!path.startsWith(root) || path.length === root.length) return false
  const segments = path.slice(root.length).split(/[\\/]/)
  return !segments.includes('..') && !path.includes('\0')
}

/** Windows takes "/" as well, and the path of a folder's configuration file is always joined with it. */
function lastSeparator(path: string, sep: Separator): number {
  return sep === '/' ? path.lastIndexOf('/') : Math.max(path.lastIndexOf('\\'), path.lastIndexOf('/'))
}
