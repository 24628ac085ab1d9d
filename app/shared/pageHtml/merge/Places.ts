import type { Group } from './groupLines'
import type { Match } from './matchLines'
import type { Lines, PageLine } from './pageLines'

/** What became of the lines of one side (`winner`), if they are not as they were. Those of the other side are gone. */
export interface Outcome {
  winner: 0 | 1
  lines: readonly (readonly [line: PageLine, present: Lines])[]
}

/** The order of the joined page is ours. What only they have follows the line that it follows there. */
export class Places {
  private readonly present = new Map<PageLine, Lines>()
  /** For their lines the one of ours with which they stand now. */
  private readonly stands = new Map<PageLine, PageLine | undefined>()
  /** For our lines the last one of theirs that belongs to it. */
  private readonly ends = new Map<PageLine, PageLine>()

  constructor(
    private readonly sides: readonly [Lines, Lines],
    private readonly matches: readonly [Match, Match],
  ) {}

  /** Null where all were removed. */
  settle({ base, sides }: Group, outcome: Outcome | null): void {
    const [ours, theirs] = sides
    for (const line of theirs) this.stands.set(line, undefined)
    for (const side of [0, 1]) if (side !== outcome?.winner) for (const line of sides[side]!) this.present.set(line, [])
    for (const [line, present] of outcome?.lines ?? []) this.present.set(line, present)
    const [our, their] = this.matches
    if (outcome?.winner === 0) {
      let last = ours[0]
      for (const line of theirs) {
        last = our.versions.get(their.owners.get(line)!) ?? last
        this.stands.set(line, last)
      }
      if (ours.length > theirs.length && theirs.length > 0) this.stands.set(theirs.at(-1)!, ours.at(-1))
    } else if (outcome) {
      for (const line of base) {
        const [here, there] = [our.versions.get(line), their.versions.get(line)]
        if (!here || !there || their.moved.has(there)) continue
        this.present.set(here, this.present.get(there) ?? [there])
        this.stands.set(there, here)
        this.ends.set(here, theirs.at(-1)!)
      }
    }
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
      const stand = this.stands.has(line) ? this.stands.get(line) : our.versions.get(their.owners.get(line)!)
      if (stand) {
        last = stand
        continue
      }
      const lines = this.present.get(line) ?? [line]
      const isInside = last && (this.ends.get(last)?.place ?? -1) >= line.place
      if (isInside) this.present.set(last!, [...this.present.get(last!)!, ...lines])
      else if (behind.has(last)) behind.get(last)!.push(...lines)
      else behind.set(last, [...lines])
    }
    return behind
  }
}
