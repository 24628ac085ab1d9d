import type { ChangeRecord } from '@/shared/records'
import { pathKey, ReservedPaths } from '@/shared/vaultFolder'
import { OWED_WRITES, placesOf, type OwedWrite } from './owedWrites'
import type { Database } from '../../layer/Database'

type WithPath = { filepath?: unknown } | null | undefined

/**
 * All paths in a vault that are taken: those of stored records, those that a save under way has chosen, and former ones
 * at which a file still lies. A new page "Trip" gets "Trip 1.md" while the old "Trip.md" has not been moved yet.
 */
export class VaultPaths extends ReservedPaths {
  /** Paths at which the file of an owed write lies or may lie, by the id of the owed write. */
  private readonly held = new Map<string, readonly string[]>()
  private readonly holders = new Map<string, string>()
  /** Of files and folders that may not be changed, by the ids of their owed writes; the first refused one first. */
  readonly refused = new Map<string, string>()
  private loading: Promise<void> | null = null

  constructor(
    private readonly database: Database,
    private readonly tables: readonly string[],
  ) {
    super()
    database.on('changes', changes => this.follow(changes))
  }

  override has(path: string): boolean {
    return super.has(path) || this.holders.has(pathKey(path))
  }

  /** Whether a record has this path. The file of another can still lie there. */
  isOwned(path: string): boolean {
    return super.has(path)
  }

  /** Replaces the paths that were held for this owed write before. */
  hold(owedWrite: string, paths: readonly string[]): void {
    for (const path of this.heldFor(owedWrite)) this.holders.delete(pathKey(path))
    for (const path of paths) this.holders.set(pathKey(path), owedWrite)
    if (paths.length > 0) this.held.set(owedWrite, paths)
    else this.held.delete(owedWrite)
  }

  /** The owed writes whose files lie at these paths, or may lie there. */
  listHolders(paths: readonly string[]): string[] {
    return paths.flatMap(path => this.holders.get(pathKey(path)) ?? [])
  }

  heldFor(owedWrite: string): readonly string[] {
    return this.held.get(owedWrite) ?? []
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
        ? (await this.database.table(table).listIndexed('filepath')).map(({ value }) => value)
        : (await this.database.table<WithPath>(table).list()).map(record => record?.filepath)
      for (const path of paths) if (typeof path === 'string' && path) this.reserve(path)
    }
    for (const owed of await this.database.table<OwedWrite>(OWED_WRITES).list()) this.hold(owed.id, placesOf(owed))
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
