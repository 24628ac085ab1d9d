import { toComparedName, type ComparedName } from '@/shared/names/nameFit'
import type { SourceRecord } from './IndexFields'
import { textAt } from './readValues'

interface KnownFolder {
  vaultId: string
  name: string
  parentId: string | null
}

/**
 * The paths of all folders, such as "Work/Garden". By them a page "Plan" is found with "garden plan", also when other
 * pages have the same title.
 */
export class FolderPaths {
  private readonly folders = new Map<string, KnownFolder>()
  /** Made anew after any change: a folder that is renamed changes the paths of all below it. */
  private paths: Map<string, ComparedName> | null = null

  has(id: string): boolean {
    return this.folders.has(id)
  }

  learn(folder: SourceRecord): void {
    const parentId = textAt(folder, 'parentId') || null
    this.folders.set(folder.id, { vaultId: folder.vaultId ?? '', name: textAt(folder, 'name'), parentId })
    this.paths = null
  }

  forget(id: string): void {
    if (this.folders.delete(id)) this.paths = null
  }

  forgetVault(vaultId: string): void {
    for (const [id, folder] of this.folders) if (folder.vaultId === vaultId) this.forget(id)
  }

  pathOf(id: string): ComparedName | undefined {
    return this.allPaths().get(id)
  }

  /** The folders in whose path a word begins with this one. */
  findByWord(word: string): ReadonlySet<string> {
    const found = new Set<string>()
    for (const [id, { words }] of this.allPaths()) if (words.includes(` ${word}`)) found.add(id)
    return found
  }

  private allPaths(): Map<string, ComparedName> {
    this.paths ??= new Map([...this.folders.keys()].map(id => [id, toComparedName(this.writePath(id))]))
    return this.paths
  }

  private writePath(id: string): string {
    const ids = new Set<string>()
    for (let next: string | null = id; next && !ids.has(next); next = this.folders.get(next)?.parentId ?? null)
      ids.add(next)
    return [...ids]
      .map(each => this.folders.get(each)?.name ?? '')
      .reverse()
      .join('/')
  }
}
