/** Large maps and charts have a tenth of this. */
export const MOST_SHAPES = 200_000
const MOST_PARTS = 4 * MOST_SHAPES
/** Of elements in elements, written or repeated. */
export const DEEPEST = 1000

/** Names of elements, or groups, that are drawn as often as `times` says, each time together with those in `paints`. */
export interface Part {
  target: string | Group
  times?: number
  paints?: readonly Paint[]
}

/** What is drawn together: an element with a name, and all in it that has none. */
export interface Group {
  size: number
  parts: Part[]
  /** Only one of its parts is drawn, and nobody can tell which. */
  isChoice?: boolean
  total?: number
  /** How deep in the drawing it is just being counted. */
  countedAt?: number
}

export interface Paint {
  property: string
  target: string
}

/** A paint is drawn once for each letter of a text, and a marker at each corner of a path. */
export interface Repeats {
  letters: number
  corners: number
}

/** Which elements of a drawing are drawn with which, and how often. */
export class Groups {
  readonly whole: Group = { size: 0, parts: [] }
  /** Of all texts and paths. */
  readonly most: Repeats = { letters: 1, corners: 1 }
  private readonly named = new Map<string, Group>()
  private parts = 0
  /** The outermost group that a count has left out, since it is in itself. */
  private leftOut = Infinity

  /** All elements with that name. */
  called(name: string): Group {
    const known = this.named.get(name)
    if (known) return known
    const group: Group = { size: 0, parts: [], isChoice: true }
    this.named.set(name, group)
    return group
  }

  add(group: Group, part: Part): void {
    this.note(1 + (part.paints?.length ?? 0))
    group.parts.push(part)
  }

  note(parts: number): void {
    this.parts += parts
    if (this.parts > MOST_PARTS) throw tooLarge()
  }

  /** How many shapes are drawn with it. */
  totalOf(target: string | Group, depth = 0): number {
    const group = typeof target === 'string' ? this.named.get(target) : target
    if (!group) return 0
    if (group.total !== undefined) return group.total
    if (depth > DEEPEST) return Infinity
    if (group.countedAt !== undefined) {
      // What repeats itself is not drawn.
      this.leftOut = Math.min(this.leftOut, group.countedAt)
      return 0
    }
    this.note(1)
    const leftOut = this.leftOut
    this.leftOut = Infinity
    group.countedAt = depth
    let total = group.size
    for (const { target, times = 1, paints = [] } of group.parts) {
      const size = this.totalOf(target, depth + 1)
      if (size === 0) continue
      let painting = 1
      for (const paint of paints) painting += this.totalOf(paint.target, depth + 1) * timesOf(paint.property, this.most)
      const drawn = size * times * painting
      total = group.isChoice ? Math.max(total, drawn) : total + drawn
    }
    group.countedAt = undefined
    // From another place, more of it may be drawn.
    const isWhole = this.leftOut >= depth
    if (isWhole) group.total = total
    this.leftOut = Math.min(leftOut, isWhole ? Infinity : this.leftOut)
    return total
  }
}

export function timesOf(property: string, { letters, corners }: Repeats): number {
  if (property === 'fill' || property === 'stroke') return letters
  if (property === 'marker-start' || property === 'marker-end') return 1
  return Math.max(letters, corners)
}

/** Nobody can tell how much of the drawing is drawn. */
export function tooLarge(): RangeError {
  return new RangeError('Nobody can tell how much of this drawing is drawn')
}
