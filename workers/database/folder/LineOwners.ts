/** Which page has each line. One that several have tells nothing: two pages can be made from one template. */
export class LineOwners {
  /** Null for those of several. */
  private readonly owners = new Map<string, string | null>()

  add(id: string, lines: Iterable<string>): void {
    for (const line of lines)
      this.owners.set(line, (this.owners.has(line) ? this.owners.get(line) : id) === id ? id : null)
  }

  /** Of a page whose own lines are not looked for. */
  addOther(id: string, lines: Iterable<string>): void {
    for (const line of lines) if (this.owners.has(line)) this.add(id, [line])
  }

  /** By the ids of pages, how long the lines of theirs are that stand among these. */
  measure(lines: Iterable<string>): Map<string, number> {
    const shared = new Map<string, number>()
    for (const line of new Set(lines)) {
      const id = this.owners.get(line)
      if (id) shared.set(id, (shared.get(id) ?? 0) + line.length)
    }
    return shared
  }
}
