import type { ChangeRecord } from '@/shared/records'
import { ReservedPaths } from '@/shared/vaultFolder'
import type { Database } from '../layer/Database'

type WithPath = { filepath?: unknown } | null | undefined

/** The paths that the records of a vault have, or are about to get. Two saves never choose the same free name. */
export class VaultPaths extends ReservedPaths {
  private loading: Promise<void> | null = null

  constructor(
    private readonly database: Database,
    private readonly tables: readonly string[],
  ) {
    super()
    database.on('changes', changes => this.follow(changes))
  }

  /** Resolves when the paths of all stored records are known. */
  ready(): Promise<void> {
    this.loading ??= this.load().catch((error: unknown) => {
      this.loading = null
      throw error
    })
    return this.loading
  }

  private async load(): Promise<void> {
    for (const table of this.tables) {
      const paths = this.database.hasIndex(table, 'filepath')
        ? await this.database.table(table).listIndexed('filepath')
        : (await this.database.table<WithPath>(table).list()).map(record => record?.filepath)
      for (const path of paths) if (typeof path === 'string' && path) this.reserve(path)
    }
  }

  private follow(changes: ChangeRecord[]): void {
    for (const { table, obj, oldObj } of changes) {
      if (!this.tables.includes(table)) continue
      const path = (obj as WithPath)?.filepath
      const oldPath = (oldObj as WithPath)?.filepath
      if (path === oldPath) continue
      if (typeof oldPath === 'string') this.release(oldPath)
      if (typeof path === 'string') this.reserve(path)
    }
  }
}
