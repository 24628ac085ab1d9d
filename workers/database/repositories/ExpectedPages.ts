interface Arrival {
  arrived: Promise<void>
  settle: () => void
}

/**
 * Pages that the window shows already while an import still has to store them. What the person does with one of them
 * waits until it is stored. Saved at once, it would become a second page beside the one in the file.
 */
export class ExpectedPages {
  private readonly arrivals = new Map<string, Arrival>()
  private readonly imports = new Map<string, Promise<unknown>>()

  /** Runs an import that adds pages. A vault has only one at a time. */
  during(vaultId: string, work: () => Promise<void>): Promise<void> {
    const done = work().finally(() => this.imports.delete(vaultId))
    this.imports.set(vaultId, Promise.allSettled([done]))
    return done
  }

  areComing(vaultId: string): boolean {
    return this.imports.has(vaultId)
  }

  /** For changes to a whole folder, which find only those of its pages that are stored. */
  async untilAllStored(vaultId: string): Promise<void> {
    await this.imports.get(vaultId)
  }

  expect(ids: readonly string[]): void {
    for (const id of ids) {
      let settle = () => {}
      const arrived = new Promise<void>(resolve => (settle = resolve))
      this.arrivals.set(id, { arrived, settle })
    }
  }

  has(id: string): boolean {
    return this.arrivals.has(id)
  }

  settle(ids: readonly string[]): void {
    for (const id of ids) {
      this.arrivals.get(id)?.settle()
      this.arrivals.delete(id)
    }
  }

  async untilStored(ids: readonly string[]): Promise<void> {
    if (this.arrivals.size) await Promise.all(ids.flatMap(id => this.arrivals.get(id)?.arrived ?? []))
  }
}
