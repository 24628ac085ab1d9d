import { defineStore } from 'pinia'
import { computed, shallowReactive } from 'vue'
import { useServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import { isProjectRecord } from '@/shared/recordKinds'
import type { Folder } from '@/shared/records'
import { useDocumentStore } from '../document/useDocumentStore'
import { asList, type Change } from '../records/changes'
import { lookup } from '../records/getters'
import { RecordIndex } from '../records/RecordIndex'
import { tellFailure } from '../records/tellFailure'
import { useVaultTable } from '../records/vaultTable'

/** One hour, since a folder can hold thousands of files on a slow disk. */
const LONGEST_REMOVAL = 3_600_000

/** A folder in the order in which the tree shows it. */
export interface FolderTreeEntry {
  id: string
  data: Folder
  /** The folders directly inside. */
  children: Folder[]
  /** 0 at the top. */
  depth: number
}

/** The folders and projects of the active vault. */
export const useFolderStore = defineStore('folder', () => {
  const services = useServices()
  const { workers, tabs } = services
  const table = useVaultTable<Folder>('projects')
  const byParent = new RecordIndex(table.rows, folder => [folder.parentId ?? null])
  /** Folders that are being deleted or archived, which can take minutes. They are shown no more. */
  const leavingIds = shallowReactive(new Set<string>())

  function byId(id: string): Folder | null {
    return table.rows.get(id)
  }

  function byParentId(id: string | null): Folder[] {
    const staying = byParent.rows(id).filter(folder => !leavingIds.has(folder.id))
    return staying.sort((a, b) => (a.order ?? 0) - (b.order ?? 0))
  }

  function folderChildren(id: string): Folder[] {
    return treeBelow(id).map(entry => entry.data)
  }

  /**
   * Folders that come from files can lie in each other: A in B, and B in A. The walk then ends, instead of going round
   * for ever.
   */
  function folderParents(id: string): Folder[] {
    const parents: Folder[] = []
    let parentId = byId(id)?.parentId
    while (parentId) {
      const parent = byId(parentId)
      if (!parent || parent.id === id || parents.includes(parent)) break
      parents.unshift(parent)
      parentId = parent.parentId
    }
    return parents
  }

  function breadcrumbsById(id: string): string {
    return folderParents(id)
      .map(folder => folder.name || 'New Folder')
      .join('/')
  }

  function treeBelow(parentId: string | null): FolderTreeEntry[] {
    const entries: FolderTreeEntry[] = []
    const seen = new Set([parentId])
    function add(parent: string | null, depth: number): void {
      for (const folder of byParentId(parent)) {
        if (seen.has(folder.id)) continue
        seen.add(folder.id)
        entries.push({ id: folder.id, data: folder, children: byParentId(folder.id), depth })
        add(folder.id, depth + 1)
      }
    }
    add(parentId, 0)
    return entries
  }

  async function update(change: Change<Folder>): Promise<void> {
    const folder = byId(change.id)
    if (folder) services.entities.folder.tellIfStillPublic(folder, change.parentId)
    const isNew = change.status === 'new'
    await table.saveUntilStored(isNew ? { ...change, status: 'created' } : change)
  }

  async function updateBatch(changes: readonly Change<Folder>[]): Promise<void> {
    await Promise.all(changes.map(update))
  }

  /** The database deletes everything inside along with the folder. */
  async function deleteFolder(id: string): Promise<void> {
    const documents = useDocumentStore()
    await withoutShowing(id, async folder => {
      await documents.flush()
      const stayingIds = await remove(folder, 'deleted')
      // Listed only now, since pages may have been added to the folder while it was being deleted.
      const goneIds = withFoldersInside(id).filter(folderId => !stayingIds.includes(folderId))
      const pageIds = goneIds.flatMap(folderId => documents.byFolderId(folderId).map(page => page.id))
      for (const pageId of pageIds) await tabs.closeTabsByEntityId(pageId)
      documents.mutations.batchDelete(pageIds)
      await forget(goneIds)
    })
  }

  /** The database archives the pages inside and reports them. */
  async function archive(id: string): Promise<void> {
    await withoutShowing(id, async folder => {
      await useDocumentStore().flush()
      const stayingIds = await remove(folder, 'archived')
      await forget(withFoldersInside(id).filter(folderId => !stayingIds.includes(folderId)))
    })
  }

  /** If the folder is still there after the work, it is shown again. */
  async function withoutShowing(id: string, work: (folder: Folder) => Promise<void>): Promise<void> {
    const folder = byId(id)
    if (!folder) return
    leavingIds.add(id)
    try {
      await work(folder)
    } finally {
      leavingIds.delete(id)
    }
  }

  /** Answers the ids of the folders that stay, because files lie in them that velnor does not show. */
  async function remove(folder: Folder, action: 'deleted' | 'archived'): Promise<string[]> {
    const { ARCHIVE, DELETE } = DatabaseOperation
    const operation = action === 'deleted' ? DELETE : ARCHIVE
    const asked = { entity: folder }
    try {
      const answer = await services.notification.during(
        `“${folder.name || 'The folder'}” is being ${action}…`,
        workers.database.request(operation, 'projects', folder.vaultId, asked, LONGEST_REMOVAL),
      )
      return (answer as { stayingIds?: string[] } | null)?.stayingIds ?? []
    } catch (error) {
      tellFailure(services, `The folder could not be ${action}.`)
      throw error
    }
  }

  /**
   * Closes the tabs of the folders as well: a page that somebody adds there would lie in a folder that does not exist.
   */
  async function forget(folderIds: string | readonly string[]): Promise<void> {
    for (const id of asList(folderIds)) await tabs.closeTabsByEntityId(id)
    table.indexedDBDelete(folderIds)
  }

  /** Another device had made the same folder, which stays in place of this one. All in one step, as the tree shows it. */
  function replace({ id, folder }: { id: string; folder: Folder }): void {
    if (!byId(id)) return
    const documents = useDocumentStore()
    table.indexedDBUpdate(folder)
    for (const page of documents.byFolderId(id)) documents.mutations.update({ id: page.id, projectId: folder.id })
    for (const inner of byParent.rows(id)) table.rows.merge({ id: inner.id, parentId: folder.id })
    table.indexedDBDelete(id)
  }

  function withFoldersInside(id: string): string[] {
    return [id, ...folderChildren(id).map(folder => folder.id)]
  }

  return {
    byId: lookup(byId),
    /** Folders and projects. */
    list: computed((): readonly Folder[] => table.rows.list),
    folders: computed((): readonly Folder[] => table.rows.list.filter(folder => !isProjectRecord(folder))),
    projects: computed((): readonly Folder[] => table.rows.list.filter(isProjectRecord)),
    isLoaded: table.isLoaded,
    flatTree: computed((): readonly FolderTreeEntry[] => treeBelow(null)),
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
    refresh: table.refresh,
    storeAgain: (): Promise<void> => table.storeAgain(),
    clear: table.clear,
    indexedDBUpdate: table.indexedDBUpdate,
    indexedDBDelete: forget,
    replace,
  }
})
