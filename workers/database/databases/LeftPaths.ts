import type { ChangeRecord } from '@/shared/records'
import type { Database } from '../layer/Database'

/** Milliseconds. The watcher reports a removal after two seconds, and a large import may delay that. */
const LATELY = 20_000

/**
 * Paths that our own moves have just left. Reports of other programs' changes there came too late, and mean the old
 * file.
 */
export class LeftPaths {
  /** With the time, the oldest first. */
  private readonly times = new Map<string, number>()

  /** How many moves there have been. */
  count = 0

  constructor(
    database: Database,
    private readonly tables: readonly string[],
  ) {
    database.on('changes', changes => changes.forEach(change => this.follow(change)))
  }

  has(path: string): boolean {
    this.forgetOld()
    return this.times.has(path)
  }

  /** What has left a folder. */
  startingWith(folder: string): string[] {
    this.forgetOld()
    return [...this.times.keys()].filter(path => path.startsWith(folder))
  }

  private follow({ table, source, obj, oldObj }: ChangeRecord): void {
    if (!this.tables.includes(table) || source === 'device' || !obj) return
    const path = oldObj?.filepath
    if (typeof path !== 'string' || obj.filepath === path) return
    this.forgetOld()
    this.count++
    this.times.delete(path)
    this.times.set(path, Date.now())
  }

  private forgetOld(): void {
    for (const [path, time] of this.times) {
      if (time > Date.now() - LATELY) return
      this.times.delete(path)
    }
  }
}
