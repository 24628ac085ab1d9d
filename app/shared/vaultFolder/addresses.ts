/** The path by which one file names another: from "/v/Work/Plan.md" to "/v/img/a.png" it is "../img/a.png". */
export function pathBetween(from: string, to: string): string {
  const folders = from.split('/').slice(0, -1)
  const segments = to.split('/')
  const parting = folders.findIndex((folder, at) => folder !== segments[at])
  const shared = parting < 0 ? folders.length : parting
  return [...folders.slice(shared).fill('..'), ...segments.slice(shared)].join('/')
}

/** Writes a path as an address, which a blank or a bracket would end: "My plan.md" becomes "My%20plan.md". */
export function escapePath(path: string): string {
  return path.replace(/[%#?:\s()<>"\\]/g, sign => `%${sign.charCodeAt(0).toString(16).padStart(2, '0').toUpperCase()}`)
}
