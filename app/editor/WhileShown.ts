/** Answers how to end it. */
type Beginning = () => () => void

/** What goes on in an editor for as long as its page is on the screen, such as listening to events. */
export class WhileShown {
  /** Each with its end; null while the page is hidden. */
  private readonly ends = new Map<Beginning, (() => void) | null>()

  /** Begins now, and again whenever the page comes back. The returned function ends it for good. */
  run(begin: Beginning): () => void {
    this.ends.set(begin, begin())
    return () => {
      this.ends.get(begin)?.()
      this.ends.delete(begin)
    }
  }

  pause(): void {
    for (const [begin, end] of this.ends) {
      end?.()
      this.ends.set(begin, null)
    }
  }

  resume(): void {
    for (const [begin, end] of this.ends) if (!end) this.ends.set(begin, begin())
  }
}
