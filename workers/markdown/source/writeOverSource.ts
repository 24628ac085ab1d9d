import type { Node } from '@tiptap/pm/model'
import { once } from 'lodash-es'
import type { ConversionContext } from '../ConversionContext'
import { isEmptyParagraph } from '../pageNodes'
import { findDefinitions } from '../reader/findDefinitions'
import type { LinkDefinitions } from '../reader/inline/lexInline'
import { readMarkdown } from '../reader/readMarkdown'
import { textsOf, writeMarkdown } from '../writer/writeMarkdown'
import { findLostAddress, findStretches, widenChanges, type Stretch } from './findStretches'
import { nameArrivedImages } from './nameArrivedImages'
import { readPieces, type Piece } from './readPieces'
import { Spellings } from './Spellings'
import { goesOnWithList, isSameUnit, toUnits, type Unit } from './units'
import { findListModels, isSetApart, joinsText, keepPiece, writeAnew, writeChange, writePlainly } from './writeStretch'

/**
 * Ways to write the changed blocks, each of which touches more of the file than the one before. The first whose text
 * reads back as the page is taken. `reach` is how many blocks beside a change are written with it.
 */
const attempts = [
  // The changed lines, in single items of nested lists.
  { write: writeChange, reach: 0, splitsItems: true },
  // The changed lines.
  { write: writeChange, reach: 0 },
  // The changed blocks as a whole, where their former lines would make something else of them.
  { write: writeAnew, reach: 0 },
  // With an empty line more than the page has. Without it, HTML above would take the text below it for its own.
  { write: writeChange, reach: 0, keepsGaps: true },
  // Blocks that have left their list, without the indent they had in it.
  { write: writePlainly, reach: 4 },
]

interface Reading {
  read: (text: string) => readonly Unit[]
  unitsOfPlain: () => readonly Unit[]
}

/**
 * The text of a page whose file says `source` so far. What was not changed keeps its bytes: people keep these files under
 * version control, and other programs read more in them than a page holds. No text counts until it reads back as the page.
 */
export function writeOverSource(page: Node, source: string, usualEnd: string, given: ConversionContext): string {
  const lines = nameArrivedImages(source, page, given).split(/\r\n|\n|\r/)
  const ends = source.match(/\r\n|\n|\r/g) ?? []
  const lineEnd = commonestOf(ends) ?? usualEnd
  const context = { ...given, spellings: new Spellings(source, page), definitions: findDefinitions(lines) }
  const blocks = page.content.content
  const units = toUnits(blocks)
  const hasNested = toUnits(blocks, true).length > units.length
  const goneNames = findGoneNames(context.definitions, page)
  const compare = (splitsItems: boolean) => {
    const pieces = readPieces(lines, ends, context, splitsItems)
    const stretches = findStretches(pieces, withoutImpliedEnd(toUnits(blocks, splitsItems), pieces))
    return {
      pieces,
      stretches: goneNames.size ? stretches.map(stretch => findLostAddress(stretch, goneNames)) : stretches,
    }
  }
  const [byItem, byBlock] = [once(() => compare(true)), once(() => compare(false))]

  const plain = once(() => writeMarkdown(page, context))
  // Whoever edits the line that defines an address has not touched the links that refer to it. In the line itself the
  // name may be mere text from now on.
  const readings = [context.definitions, {}].map(definitions => {
    const read = (text: string) => toUnits(readMarkdown(text, context, definitions).content.content)
    return { read, unitsOfPlain: once(() => read(plain())) }
  })
  // What is written anew refers only to what the page still defines.
  const presentContext = { ...context, definitions: findDefinitions(textsOf(page)) }
  for (const { write, reach, keepsGaps, splitsItems } of attempts) {
    if (splitsItems && !hasNested) continue
    const { pieces, stretches } = splitsItems ? byItem() : byBlock()
    const tried = widenChanges(stretches, pieces, reach)
    const models = findListModels(tried)
    const written = tried.map((stretch, at) => {
      if (stretch.isKept) return keepPiece(stretch.pieces[0]!, stretch.units[0]!, models)
      const next = tried[at + 1]?.units[0]!.node
      return write({ ...stretch, next }, models, presentContext, stretch.hasLostAddress ? context : presentContext)
    })
    const lines = keepsGaps ? withGaps(tried, written, pieces) : written
    const text = joinStretches(tried, lines, pieces, lineEnd, write !== writeChange)
    if (keepsGaps ? differsInGaps(readings[0]!.read(text), units) : saysTheSame(text, units, readings)) return text
  }
  return plain().replaceAll('\n', lineEnd)
}

/** Names by which links refer to lines that are gone from the page. One that is being changed is still there. */
function findGoneNames(definitions: LinkDefinitions, page: Node): ReadonlySet<string> {
  const names = Object.keys(definitions)
  if (!names.length) return new Set()
  const texts = textsOf(page).map(text => text.trimStart().replace(/\s+/g, ' ').toLowerCase())
  const present = new Set(texts.map(text => /^\[([^\]]*)\]/.exec(text)?.[1]))
  return new Set(names.filter(name => !present.has(name)))
}

function commonestOf(ends: readonly string[]): string | undefined {
  const withReturn = ends.filter(end => end === '\r\n').length
  return withReturn * 2 > ends.length ? '\r\n' : ends.find(end => end !== '\r\n')
}

/** Every page ends with a paragraph, also when its file ends with the last sign of another block. */
function withoutImpliedEnd(units: Unit[], pieces: readonly Piece[]): Unit[] {
  const isBlock = (unit: Unit | undefined) => unit !== undefined && unit.node.type.name !== 'paragraph'
  const isImplied =
    isBlock(pieces.at(-1)?.units.at(-1)) && isBlock(units.at(-2)) && isEmptyParagraph(units.at(-1)!.node)
  return isImplied ? units.slice(0, -1) : units
}

/** Where text was typed into an empty line, or that was removed: what follows HTML without one would belong to it. */
function withGaps(stretches: Stretch[], written: string[][], pieces: readonly Piece[]): string[][] {
  const places = new Map(pieces.map((piece, at) => [piece, at]))
  const isGap = (place: number) => pieces[place]?.units.every(unit => !isFilled(unit)) ?? false
  return written.map((lines, at) => {
    const [stretch, next] = [stretches[at]!, stretches[at + 1]]
    const last = stretch.units.at(-1)!
    if (!next || !isFilled(last) || isSetApart(last) || !isFilled(next.units[0]!)) return lines
    const [above, below] = [places.get(stretch.pieces.at(-1)!), places.get(next.pieces[0]!)]
    return isGap((above ?? NaN) + 1) || isGap((below ?? NaN) - 1) ? [...lines, ''] : lines
  })
}

function differsInGaps(found: readonly Unit[], meant: readonly Unit[]): boolean {
  const [one, other] = [found.filter(isFilled), meant.filter(isFilled)]
  return one.length === other.length && one.every((unit, at) => isSameUnit(unit, other[at]))
}

function joinStretches(
  stretches: Stretch[],
  written: string[][],
  pieces: readonly Piece[],
  lineEnd: string,
  setsChangesApart: boolean,
): string {
  const lastFilled = stretches.findLastIndex(({ units }) => units.some(isFilled))
  const following = new Map(pieces.map((piece, at) => [piece, pieces[at + 1]]))
  const parts: string[] = []
  stretches.forEach((stretch, at) => {
    const ends = stretch.pieces.flatMap(piece => piece.ends)
    const hasSameLines = stretch.pieces.flatMap(piece => piece.lines).length === written[at]!.length
    written[at]!.forEach((line, index) => parts.push(line, (hasSameLines && ends[index]) || lineEnd))

    const [next, former] = [stretches[at + 1], stretch.pieces.at(-1)]
    if (next && stretch.isKept && former?.missingFence) parts.push(former.missingFence, lineEnd)
    const last = stretch.units.findLast(isFilled)
    if (!next || at >= lastFilled || !last || goesOnWithList(next.units[0]!)) return
    const below = written.find((_lines, other) => other > at && stretches[other]!.units.some(isFilled))
    if (!isSetApart(last) && !joinsText(last, below ?? [])) return
    const isAsBefore = former && following.get(former) === next.pieces[0] && last === stretch.units.at(-1)
    if (isAsBefore && touches(former, last, next) && (next.isKept || !setsChangesApart)) return
    parts.push(former?.separator?.line ?? '', former?.separator?.end ?? lineEnd)
  })
  return parts.slice(0, -1).join('')
}

/** Blocks that did without an empty line between them go on so. */
function touches(former: Piece, last: Unit, { units, pieces }: Stretch): boolean {
  const below = pieces[0]?.units[0]
  if (!below || former.separator || isSetApart(former.units.at(-1)!) !== isSetApart(last)) return false
  return !goesOnWithList(below) && isFilled(below) && isFilled(units[0]!)
}

function isFilled({ node }: Unit): boolean {
  return !isEmptyParagraph(node)
}

/** Some things never read back just as they are: an address becomes a link. They are as good as in the plain text. */
function saysTheSame(text: string, meant: readonly Unit[], readings: readonly Reading[]): boolean {
  const found = readings.map(({ read }) => once(() => read(text)))
  const isSame = (units: readonly Unit[], others: readonly Unit[], at: number) =>
    units.length === others.length && isSameUnit(units[at]!, others[at])
  return found[0]!().every((_unit, at) =>
    readings.some(({ unitsOfPlain }, reading) => {
      const units = found[reading]!()
      return isSame(units, meant, at) || isSame(units, unitsOfPlain(), at)
    }),
  )
}
