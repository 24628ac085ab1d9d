import type { Folder } from '@/shared/records'

/** A place to which a page can be moved. */
export interface FolderResult {
  /** Null for the top level, and for a folder that is yet to be made. */
  id: string | null
  name: string
  type?: Folder['type']
  icon?: string | null
  new?: true
}

const MOST_RESULTS = 20

/** The places whose names begin with the query; without any, a new folder of that name. */
export function folderResults(
  projects: readonly FolderResult[],
  folders: readonly FolderResult[],
  query: string,
): FolderResult[] {
  const places: FolderResult[] = [...projects, { id: null, name: 'All Pages' }, ...folders]
  const found = places.filter(({ name }) => name && name.toLowerCase().startsWith(query.toLowerCase()))
  return found.length > 0 ? found.slice(0, MOST_RESULTS) : [{ id: null, name: query, new: true }]
}
