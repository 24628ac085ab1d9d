import type { ChangeRecord } from '@/shared/records'

/** What this instance itself has just committed, so that its feed need not read it back from the log. */
export class RecentChanges {
  private changes: ChangeRecord[] = []

  /** In the order of the commits. */
  add(committed: readonly ChangeRecord[]): void {
    this.changes = this.changes.concat(committed)
  }

  /** The changes that follow a revision without a gap; none when the next one was written by someone else. */
  takeAfter(revision: number, limit: number): ChangeRecord[] {
    const start = this.changes.findIndex(change => change.rev! > revision)
    const next = start < 0 ? [] : this.changes.slice(start, start + limit)
    const gap = next.findIndex((change, index) => change.rev !== revision + 1 + index)
    const taken = gap < 0 ? next : next.slice(0, gap)
    this.changes = start < 0 ? [] : this.changes.slice(start + taken.length)
    return taken
  }
}
