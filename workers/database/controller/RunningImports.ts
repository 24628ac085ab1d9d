import { atMost } from '@/shared/timing'

/** Milliseconds. A folder on a slow disk is waited for no longer. */
const LONGEST_WAIT = 10_000

interface ImportStatus {
  /** The window must not take the pages that it knows for all while others may still come. */
  isImporting: boolean
  /** Whether the search knows the names of all that is still to come. */
  areNamesKnown: boolean
}

/** The imports of one vault that run or wait. Each knows the names of its files long before it has read their texts. */
export class RunningImports {
  private count = 0
  private readonly naming = new Set<Promise<void>>()
  /** Somebody looks for a page by its name, and what only reads texts makes way. */
  private areNamesWanted = false

  constructor(private readonly report: (status: ImportStatus) => void) {}

  /** `work` calls `onNamed` when the search knows the names. */
  async during(work: (onNamed: () => void) => Promise<void>): Promise<void> {
    let onNamed = () => {}
    const isNamed = new Promise<void>(resolve => (onNamed = resolve))
    const naming = isNamed.then(() => {
      this.naming.delete(naming)
      this.tell()
    })
    this.count++
    this.naming.add(naming)
    this.tell()
    try {
      await work(onNamed)
    } finally {
      onNamed()
      await naming
      this.count--
      this.tell()
    }
  }

  /** From now on the reading of texts lets the names pass. */
  hurryNames(): void {
    this.areNamesWanted = true
  }

  /**
   * For work on texts, which can take a minute: whoever looks for a page by its name must not wait for that. Where nobody
   * does, the texts need not wait either.
   */
  async whenNamed(): Promise<void> {
    if (this.naming.size === 0 || !this.areNamesWanted) return
    await atMost(LONGEST_WAIT, Promise.all(this.naming))
  }

  private tell(): void {
    this.report({ isImporting: this.count > 0, areNamesKnown: this.naming.size === 0 })
  }
}
