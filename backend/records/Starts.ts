import type { LostRevisions, SeenRevisions, Start } from '@/shared/cloud/contract'
import type { Storage } from '../storage/Storage'

/** The latest that devices are told of. */
const MOST = 100

interface StoredStart {
  first: number
  before: number
}

/**
 * The starts of the backend. Their revisions tell what was lost when a backup was put back, and whether one text led to
 * another. The backup has forgotten some of the starts, but devices remember them.
 */
export class Starts {
  constructor(
    private readonly storage: Storage,
    /** The first revision that is given since the present start, and the last one at any time. */
    private readonly present: { start: number; lastRevision: number },
  ) {}

  /** Called before the first write of a start. */
  note(first: number, before: number): void {
    this.storage.run('INSERT OR IGNORE INTO starts VALUES (?, ?)', first, before)
  }

  /**
   * A device names revisions that it has seen, and the starts that it knows. If a backup was put back that lacks some, this
   * answers what is lost.
   */
  findLost({ revisions, starts }: SeenRevisions): LostRevisions | null {
    const gaps = revisions.flatMap(revision => {
      const { first, before } = this.next(revision)
      return revision > before ? { after: before, before: first } : []
    })
    const [lastStart = 0, knownBefore = 0] = starts.at(-1) ?? []
    const { first, before } = this.next(lastStart)
    // After an older backup a newer one was put back. It has rows from before the device's last pull that were not there.
    const isNewer = lastStart > 0 && !this.isKnown(lastStart) && before > knownBefore
    if (isNewer) gaps.push({ after: knownBefore, before: first })
    if (gaps.length === 0) return null
    return {
      after: Math.min(...gaps.map(({ after }) => after)),
      before: Math.max(...gaps.map(({ before }) => before)),
    }
  }

  /** The first start after a revision. */
  private next(revision: number): StoredStart {
    const { start, lastRevision } = this.present
    const next = this.storage.one<StoredStart>(
      'SELECT first, before FROM starts WHERE first > ? ORDER BY first LIMIT 1',
      revision,
    )
    return next ?? { first: Math.max(start, revision + 1), before: lastRevision }
  }

  private isKnown(first: number): boolean {
    return first === this.present.start || this.storage.one('SELECT 1 FROM starts WHERE first = ?', first) !== undefined
  }

  /** In their order. */
  list(): Start[] {
    const { start, lastRevision } = this.present
    const known = this.storage
      .all<StoredStart>('SELECT first, before FROM starts ORDER BY first DESC LIMIT ?', MOST)
      .map(({ first, before }): Start => [first, before])
      .reverse()
    return known.some(([first]) => first === start) ? known : [...known, [start, lastRevision]]
  }
}
