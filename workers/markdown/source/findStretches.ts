import type { Node } from '@tiptap/pm/model'
import { diffLists } from '@/shared/diffLists'
import { isEmptyParagraph } from '../pageNodes'
import type { Piece } from './readPieces'
import type { Unit } from './units'

/** A part of the page, and the pieces of the file that stood in its place. */
export interface Stretch {
  units: Unit[]
  pieces: Piece[]
  /** It is one piece, which says just what the page does. */
  isKept: boolean
  /** A link in it refers to a line that is gone, and has to tell its address itself now. */
  hasLostAddress?: boolean
  /** The block behind it. */
  next?: Node
}

/** The page from its first unit to its last. */
export function findStretches(pieces: readonly Piece[], units: readonly Unit[]): Stretch[] {
  const places = findPlaces(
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

  const left = new Map<string, Piece>()
  for (const piece of pieces) {
    const start = places[former]
    const isKept = start !== undefined && piece.units.every((_unit, at) => places[former + at] === start + at)
    former += piece.units.length
    if (!isKept) {
      changed.push(piece)
      if (canMove(piece)) left.set(piece.units[0]!.key, piece)
      continue
    }
    endChange(start)
    next = start + piece.units.length
    stretches.push({ units: units.slice(start, next), pieces: [piece], isKept })
  }
  endChange(units.length)
  return stretches.map(stretch => findMoved(stretch, left) ?? stretch)
}

/** For each former unit its place among the present ones, if it has one. */
function findPlaces(former: readonly Unit[], units: readonly Unit[]): (number | undefined)[] {
  const keysOf = (list: readonly Unit[]) => list.map(({ key }) => key)
  const places: (number | undefined)[] = []
  let shift = 0
  for (const { from, to, newTo } of diffLists(keysOf(former), keysOf(units))) {
    while (places.length < to) places.push(places.length < from ? places.length + shift : undefined)
    shift = newTo - to
  }
  while (places.length < former.length) places.push(places.length + shift)
  return places
}

function canMove({ units, columnsAbove }: Piece): boolean {
  return units.length === 1 && !columnsAbove.length && !isEmptyParagraph(units[0]!.node)
}

function findMoved({ units, pieces }: Stretch, left: ReadonlyMap<string, Piece>): Stretch | undefined {
  const piece = units.length === 1 && !pieces.length ? left.get(units[0]!.key) : undefined
  return piece && { units, pieces: [piece], isKept: true }
}

export function findLostAddress(stretch: Stretch, goneNames: ReadonlySet<string>): Stretch {
  let hasLostAddress = false
  for (const { node } of stretch.isKept ? stretch.pieces[0]!.units : [])
    node.descendants(({ marks }) => {
      hasLostAddress ||= marks.some(({ attrs }) => goneNames.has(attrs.reference as string))
    })
  return hasLostAddress ? { ...stretch, isKept: false, hasLostAddress } : stretch
}

/**
 * The same with the changes grown by so many blocks to each side, for those that get in each other's way. So can blocks
 * between which something was taken out.
 */
export function widenChanges(stretches: readonly Stretch[], pieces: readonly Piece[], reach: number): Stretch[] {
  const places = new Map(pieces.map((piece, at) => [piece, at]))
  const hasNewNeighbour = stretches.map((stretch, at) => {
    const above = at > 0 ? places.get(stretches[at - 1]!.pieces.at(-1)!) : -1
    return above === undefined || places.get(stretch.pieces[0]!) !== above + 1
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
