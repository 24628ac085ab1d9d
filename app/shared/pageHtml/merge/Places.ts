import type { Match } from './matchLines'
import type { Lines, PageLine } from './pageLines'

/** The order of the joined page is ours. What only they have follows the line that it follows there. */
export class Places {
  /** What became of the lines that are not as they were. */
  private readonly present = new Map<PageLine, Lines>()
  /** Of their lines those that only they have moved. */
  private readonly ownPlaces = new Set<PageLine>()

  constructor(
    private readonly sides: readonly [Lines, Lines],
    private readonly matches: readonly [Match, Match],
  ) {}

  /** What stands in place of a line, and of what the other side has made of it. */
  settle(line: PageLine, other: PageLine, present: Lines): void {
    this.present.set(line, present).set(other, [])
    if (this.matches[1].owners.has(line)) this.ownPlaces.add(line)
  }

  remove(line: PageLine): void {
    this.present.set(line, [])
  }

  /** `join` gets what both sides have at one place, perhaps from elsewhere. */
  list(join: (ours: Lines, theirs: Lines) => Lines): PageLine[] {
    const behind = this.listBehind()
    const joined: Lines[] = []
    let added: PageLine[] = []
    let last: PageLine | undefined
    const close = () => {
      const others = behind.get(last) ?? []
      joined.push(added.length > 0 && others.length > 0 ? join(added, others) : [...added, ...others])
    }
    for (const line of this.sides[0]) {
      const lines = this.present.get(line) ?? [line]
      if (lines.length === 0 || !this.matches[0].owners.has(line)) added.push(...lines)
      else {
        close()
        joined.push(lines)
        ;[last, added] = [line, []]
      }
    }
    close()
    return joined.flat()
  }

  /** For lines of ours, and the beginning of the page, what only they have there. */
  private listBehind(): Map<PageLine | undefined, PageLine[]> {
    const [our, their] = this.matches
    const behind = new Map<PageLine | undefined, PageLine[]>()
    let last: PageLine | undefined
    for (const line of this.sides[1]) {
      const stand = this.ownPlaces.has(line) ? undefined : our.versions.get(their.owners.get(line)!)
      if (stand) {
        last = stand
        continue
      }
      const lines = this.present.get(line) ?? [line]
      if (behind.has(last)) behind.get(last)!.push(...lines)
      else behind.set(last, [...lines])
    }
    return behind
  }
}
