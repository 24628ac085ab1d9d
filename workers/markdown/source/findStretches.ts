import type { Node } from '@tiptap/pm/model'
import { diffLists } from '@/shared/diffLists'
import { isEmptyParagraph } from '@/shared/markdown/pageNodes'
import type { Piece } from './readPieces'
import type { Unit } from './units'

/**
 * A part of the page, and the pieces of the file that it takes the place of. It is either kept, which is one piece that
 * says just what the page does, or changed. New text takes the place of no piece.
 */
export interface Stretch {
  units: Unit[]
  pieces: Piece[]
  isKept: boolean
  /** It holds a link such as `[plan][p]`, while the line `[p]: Plan.md` is gone: the link must say its address now. */
  hasLostAddress?: boolean
  /** The block that follows it in the page. */
  next?: Node
}

/**
 * Compares the pieces of a file with the units of a page, and divides the page into stretches, from its first unit to
 * its last.
 *
 * Example: the file has the headings "A", "B" and "C", the page has "A", "X" and "C". That makes three stretches: "A"
 * is kept, "X" takes the place of "B", and "C" is kept. Pieces that were only removed are in no stretch.
 */
export function findStretches(pieces: readonly Piece[], units: readonly Unit[]): Stretch[] {
  const matches = matchUnits(
    pieces.flatMap(piece => piece.units),
    units,
  )
  const stretches: Stretch[] = []
  let changed: Piece[] = []
  let [former, next] = [0, 0]
  const endChange = (end: number) => {
    if (end > next) stretches.push({ units: units.slice(next, end), pieces: changed, isKept: false })
    changed = []
  }

  const removed = new Map<string, Piece>()
  for (const piece of pieces) {
    const start = matches[former]
    const isKept = start !== undefined && piece.units.every((_unit, at) => matches[former + at] === start + at)
    former += piece.units.length
    if (!isKept) {
      changed.push(piece)
      if (canMove(piece)) removed.set(piece.units[0]!.key, piece)
      continue
    }
    endChange(start)
    next = start + piece.units.length
    stretches.push({ units: units.slice(start, next), pieces: [piece], isKept })
  }
  endChange(units.length)
  return stretches.map(stretch => findMoved(stretch, removed) ?? stretch)
}

/** For each unit of the file the index of the same unit in the page, or undefined where the page has none. */
function matchUnits(former: readonly Unit[], units: readonly Unit[]): (number | undefined)[] {
  const keysOf = (list: readonly Unit[]) => list.map(({ key }) => key)
  const matches: (number | undefined)[] = []
  let shift = 0
  for (const { from, to, newTo } of diffLists(keysOf(former), keysOf(units))) {
    while (matches.length < to) matches.push(matches.length < from ? matches.length + shift : undefined)
    shift = newTo - to
  }
  while (matches.length < former.length) matches.push(matches.length + shift)
  return matches
}

function canMove({ units, columnsAbove }: Piece): boolean {
  return units.length === 1 && !columnsAbove.length && !isEmptyParagraph(units[0]!.node)
}

/** A block that was moved as a whole takes along its lines from elsewhere in the file. */
function findMoved({ units, pieces }: Stretch, removed: ReadonlyMap<string, Piece>): Stretch | undefined {
  const piece = units.length === 1 && !pieces.length ? removed.get(units[0]!.key) : undefined
  return piece && { units, pieces: [piece], isKept: true }
}

/** `goneNames` are names to which links refer, but which no line of the page defines any more. */
export function markLostAddress(stretch: Stretch, goneNames: ReadonlySet<string>): Stretch {
  let hasLostAddress = false
  for (const { node } of stretch.isKept ? stretch.pieces[0]!.units : [])
    node.descendants(({ marks }) => {
      hasLostAddress ||= marks.some(({ attrs }) => goneNames.has(attrs.reference as string))
    })
  return hasLostAddress ? { ...stretch, isKept: false, hasLostAddress } : stretch
}

/**
 * Adds to each change the kept stretches beside it, `reach` of them on each side: their lines may mean something else
 * next to the new text. The same goes for the two sides of a place where something was removed. Example: without the
 * text between them, two indented blocks of code would be read as one.
 */
export function widenChanges(stretches: readonly Stretch[], pieces: readonly Piece[], reach: number): Stretch[] {
  const indexes = new Map(pieces.map((piece, at) => [piece, at]))
  // Whether the file had something else directly above.
  const hasNewNeighbour = stretches.map((stretch, at) => {
    const above = at > 0 ? indexes.get(stretches[at - 1]!.pieces.at(-1)!) : -1
    return above === undefined || indexes.get(stretch.pieces[0]!) !== above + 1
  })
  const widened: Stretch[] = []
  stretches.forEach((stretch, at) => {
    const [first, end] = [Math.max(0, at - reach), at + reach + 1]
    const isKept =
      stretches.slice(first, end).every(near => near.isKept) &&
      !hasNewNeighbour.slice(Math.max(0, at - reach + 1), end).includes(true)
    const last = widened.at(-1)
    if (isKept || !last || last.isKept) widened.push({ ...stretch, isKept })
    else Object.assign(last, { units: last.units.concat(stretch.units), pieces: last.pieces.concat(stretch.pieces) })
  })
  return widened
}
