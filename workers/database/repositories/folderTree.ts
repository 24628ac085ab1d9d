import type { Folder } from '@/shared/records'

/**
 * The ids of the folder and of all folders in it, at any depth. It also ends when two devices have moved two folders
 * into each other.
 */
export function subtreeOf(folderId: string, folders: readonly Folder[]): Set<string> {
  const children = groupByParent(folders)
  const subtree = new Set([folderId])
  for (const id of subtree) for (const child of children.get(id) ?? []) subtree.add(child.id)
  return subtree
}

/** One group of siblings after another, parents before their children. */
export function* parentsFirst(folders: readonly Folder[]): Generator<Folder[]> {
  const children = groupByParent(folders)
  const parents: (string | null)[] = [null]
  for (const parent of parents) {
    const siblings = children.get(parent) ?? []
    if (siblings.length === 0) continue
    parents.push(...siblings.map(({ id }) => id))
    yield siblings
  }
}

function groupByParent(folders: readonly Folder[]): Map<string | null, Folder[]> {
  const groups = new Map<string | null, Folder[]>()
  for (const folder of folders) {
    const parent = folder.parentId || null
    const siblings = groups.get(parent)
    if (siblings) siblings.push(folder)
    else groups.set(parent, [folder])
  }
  return groups
}
