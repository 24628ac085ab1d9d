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

/**
 * The places whose names begin with the query. Of many folders with one name, "Notes" for example, words of the parents
 * find the one that is meant: "notes client 20" or "Client 20/Notes". What is found by no name can be made.
 */
export function folderResults(
  projects: readonly FolderResult[],
  folders: readonly FolderResult[],
  query: string,
  parentsOf: (id: string) => string,
): FolderResult[] {
  const places: FolderResult[] = [...projects, { id: null, name: 'All Pages' }, ...folders]
  const typed = query.toLowerCase()
  const named = places.filter(({ name }) => name && name.toLowerCase().startsWith(typed))
  if (named.length > 0) return named.slice(0, MOST_RESULTS)

  const words = wordsOf(typed)
  const inParents = places.filter(({ id, name }) => {
    if (!id || !words.some(word => name.toLowerCase().startsWith(word))) return false
    const all = wordsOf(`${parentsOf(id)}/${name}`.toLowerCase())
    return words.every(word => all.some(each => each.startsWith(word)))
  })
  const missing: FolderResult[] =
    inParents.length > 0 && query.includes('/') ? [] : [{ id: null, name: query, new: true }]
  return [...inParents.slice(0, MOST_RESULTS), ...missing]
}

function wordsOf(text: string): string[] {
  return text.split(/[\s/]+/).filter(Boolean)
}
