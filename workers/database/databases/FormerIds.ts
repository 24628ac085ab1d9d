import type { ChangeRecord } from '@/shared/records'
import { wasBrought, type FolderEntry } from '@/shared/vaultFolder'
import type { Database } from '../layer/Database'

/**
 * Remembers which record had a file until both were deleted. Files come back, for example from the trash or with
 * another branch of a repository. The page then gets its former id, so that links to it and its versions work again.
 *
 * Another program may mirror the folder of this device and that of another one. It can bring the file of another page with
 * that name, which has another time.
 */
export class FormerIds {
  private readonly byPath = new Map<string, { id: string; updatedAt?: unknown }>()
  private readonly pathsById = new Map<string, string>()

  constructor(
    database: Database,
    private readonly tables: readonly string[],
    /** Only a cloud vault can have its folder on two devices. */
    private readonly isShared: () => boolean,
  ) {
    database.on('changes', changes => changes.forEach(change => this.follow(change)))
  }

  of(entry: FolderEntry): string | undefined {
    const { id, updatedAt } = this.byPath.get(entry.filepath) ?? {}
    return this.isShared() && wasBrought(entry) && entry.updatedAt !== updatedAt ? undefined : id
  }

  private follow({ table, key, obj, oldObj }: ChangeRecord): void {
    if (!this.tables.includes(table)) return
    this.forget(key)
    const path = obj ? null : oldObj?.filepath
    if (typeof path !== 'string') return
    this.byPath.set(path, { id: key, updatedAt: oldObj?.updatedAt })
    this.pathsById.set(key, path)
  }

  private forget(id: string): void {
    const path = this.pathsById.get(id)
    if (path === undefined) return
    this.pathsById.delete(id)
    if (this.byPath.get(path)?.id === id) this.byPath.delete(path)
  }
}
