import { defineStore } from 'pinia'
import { computed } from 'vue'
import type { Folder } from '@/shared/records'
import type { Change } from '../records/changes'
import { lookup } from '../records/getters'

/** A folder in the order in which the tree shows it. */
export interface FolderTreeEntry {
  id: string
  data: Folder
  children: Folder[]
  depth: number
}

/** The folders and projects of the active vault. */
export const useFolderStore = defineStore('folder', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The folders are not there yet')
  }

  const byId = (id: string): Folder | null => pending(id)
  const byParentId = (id: string | null): Folder[] => pending(id)
  const folderChildren = (id: string): Folder[] => pending(id)
  const folderParents = (id: string): Folder[] => pending(id)
  const breadcrumbsById = (id: string): string => pending(id)

  const update = (folder: Change<Folder>): Promise<void> => pending(folder)
  const updateBatch = (folders: Change<Folder>[]): Promise<void> => pending(folders)
  const deleteFolder = (id: string): Promise<void> => pending(id)
  const archive = (id: string): Promise<void> => pending(id)
  const refresh = (): Promise<void> => pending()
  const clear = (): void => pending()
  const indexedDBUpdate = (folders: unknown): void => pending(folders)
  const indexedDBDelete = (ids: string | string[]): void => pending(ids)

  return {
    byId: lookup(byId),
    /** Folders and projects. */
    list: computed((): readonly Folder[] => pending()),
    /** Records of type "folder" alone. */
    folders: computed((): readonly Folder[] => pending()),
    projects: computed((): readonly Folder[] => pending()),
    isLoaded: computed((): boolean => pending()),
    flatTree: computed((): readonly FolderTreeEntry[] => pending()),
    byParentId: lookup(byParentId),
    /** Everything inside, at any depth. */
    folderChildren: lookup(folderChildren),
    /** From the top down to the folder that holds it. */
    folderParents: lookup(folderParents),
    breadcrumbsById: lookup(breadcrumbsById),
    update,
    updateBatch,
    delete: deleteFolder,
    archive,
    refresh,
    clear,
    indexedDBUpdate,
    indexedDBDelete,
  }
})
