import type { Folder } from '@/shared/records'
import type { WorkerContext } from '../context'
import { FILE_STATES } from '../databases/vaultSchema'

/** As much of a page as is needed to tell whether its file has changed. The text stays in the database. */
export interface StoredPage {
  id: string
  filepath: string
  updatedAt: string
}

export type StoredFolder = Folder & { filepath: string }

/** The stored pages and folders that have a file, by their paths. */
export class StoredFiles {
  readonly pages = new Map<string, StoredPage>()
  readonly folders = new Map<string, StoredFolder>()

  constructor(pages: StoredPage[] = [], folders: Folder[] = []) {
    for (const page of pages) this.pages.set(page.filepath, page)
    for (const folder of folders) {
      const { filepath } = folder
      if (filepath) this.folders.set(filepath, { ...folder, filepath })
    }
  }
}

export async function readStoredFiles({ $deviceService }: WorkerContext, vaultId: string): Promise<StoredFiles> {
  const { Documents, Projects } = $deviceService
  const [states, folders] = await Promise.all([
    Documents.table(vaultId).listIndexed(FILE_STATES),
    Projects.list(vaultId),
  ])
  const pages = states.map(({ key, value }) => {
    const [filepath, updatedAt] = value as [string, string]
    return { id: key as string, filepath, updatedAt }
  })
  return new StoredFiles(pages, folders)
}

export async function findStoredFiles(
  { $deviceService }: WorkerContext,
  vaultId: string,
  paths: Iterable<string>,
): Promise<StoredFiles> {
  const filepaths = [...new Set(paths)]
  const [pages, folders] = await Promise.all([
    $deviceService.Documents.listByFilepath(vaultId, filepaths),
    $deviceService.Projects.listByFilepath(vaultId, filepaths),
  ])
  const states = pages.map(({ id, filepath, updatedAt }) => ({ id, filepath: filepath ?? '', updatedAt }))
  return new StoredFiles(states, folders)
}
