import type { Folder, StoredDocument } from '@/shared/records'
import type { WorkerContext } from '../context'

/** What an import has to know of a stored page. Its text stays in the database. */
export interface StoredPage {
  id: string
  filepath: string
  title: string
  projectId: string | null
  order: number | undefined
  createdAt: string
  updatedAt: string
}

export type StoredFolder = Folder & { filepath: string }

/** The stored pages and folders that have a file, by their paths. */
export class StoredFiles {
  readonly pages = new Map<string, StoredPage>()
  readonly folders = new Map<string, StoredFolder>()

  constructor(pages: StoredDocument[] = [], folders: Folder[] = []) {
    this.addPages(pages)
    for (const folder of folders) {
      const { filepath } = folder
      if (filepath) this.folders.set(filepath, { ...folder, filepath })
    }
  }

  addPages(pages: StoredDocument[]): void {
    for (const { id, filepath, title, projectId, order, createdAt, updatedAt } of pages) {
      if (!filepath) continue
      this.pages.set(filepath, { id, filepath, title, projectId: projectId ?? null, order, createdAt, updatedAt })
    }
  }
}

export async function readStoredFiles({ $deviceService }: WorkerContext, vaultId: string): Promise<StoredFiles> {
  const stored = new StoredFiles([], await $deviceService.Projects.list(vaultId))
  // Page by page: all texts of a large vault at once would not fit.
  for await (const pages of $deviceService.Documents.listPaginated(vaultId)) stored.addPages(pages)
  return stored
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
  return new StoredFiles(pages, folders)
}
