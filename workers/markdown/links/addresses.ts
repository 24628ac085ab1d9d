/** The way from one file to another. Both paths with "/". */
export function pathBetween(from: string, to: string): string {
  const folders = from.split('/').slice(0, -1)
  const segments = to.split('/')
  const parting = folders.findIndex((folder, at) => folder !== segments[at])
  const shared = parting < 0 ? folders.length : parting
  return [...folders.slice(shared).fill('..'), ...segments.slice(shared)].join('/')
}

/** Whoever reads an address decodes it; a blank or a bracket would end it. */
export function escapePath(path: string): string {
  return path.replace(/[%#?:\s()<>"\\]/g, sign => `%${sign.charCodeAt(0).toString(16).padStart(2, '0').toUpperCase()}`)
}
