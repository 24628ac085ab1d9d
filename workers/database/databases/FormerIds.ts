import type { ChangeRecord } from '@/shared/records'
import type { Database } from '../layer/Database'

/**
 * Remembers which record had a file until both were deleted. Files come back, for example from the trash or with
 * another branch of a repository. The page then gets its former id, so that links to it and its versions work again.
 */
export class FormerIds {
  private readonly idsByPath = new Map<string, string>()
  private readonly pathsById = new Map<string, string>()

  constructor(
    database: Database,
    private readonly tables: readonly string[],
  ) {
    database.on('changes', changes => changes.forEach(change => this.follow(change)))
  }

  at(path: string): string | undefined {
    return this.idsByPath.get(path)
  }

  private follow({ table, key, obj, oldObj }: ChangeRecord): void {
    if (!this.tables.includes(table)) return
    this.forget(key)
    const path = obj ? null : oldObj?.filepath
    if (typeof path !== 'string') return
    this.idsByPath.set(path, key)
    this.pathsById.set(key, path)
  }

  private forget(id: string): void {
    const path = this.pathsById.get(id)
    if (path === undefined) return
    this.pathsById.delete(id)
    if (this.idsByPath.get(path) === id) this.idsByPath.delete(path)
  }
}
