import type { Node } from '@tiptap/pm/model'
import { once } from 'lodash-es'
import { isEmptyParagraph, isText } from '@/shared/markdown/pageNodes'
import type { ConversionContext } from '../ConversionContext'
import { splitLines, withoutLineEnd } from '../lastLine'
import { findDefinitions } from '../reader/findDefinitions'
import type { LinkDefinitions } from '../reader/inline/lexInline'
import { readMarkdown } from '../reader/readMarkdown'
import { textsOf, writeMarkdown } from '../writer/writeMarkdown'
import { findStretches, markLostAddress, widenChanges, type Stretch } from './findStretches'
import { nameArrivedImages } from './nameArrivedImages'
import { readPieces, type Piece } from './readPieces'
import { Spellings } from './Spellings'
import { goesOnWithList, isSameUnit, toUnits, type Unit } from './units'
import { findListModels, isSetApart, joinsText, keepPiece, writeAnew, writeChange, writePlainly } from './writeStretch'

/**
 * Ways to write the changed parts of a page, each of which touches more of the file than the one before. The first
 * whose text reads back as the page is taken. `reach` is how many unchanged blocks on each side are written with a
 * change.
 */
const attempts = [
  // The change alone, where each item of a nested list is compared by itself.
  { write: writeChange, reach: 0, splitsItems: true },
  // The change alone, where an item is compared with all that is nested in it.
  { write: writeChange, reach: 0 },
  // The change alone, behind the signs that end code or bold text there: "``" in a line of its own.
  { write: writeChange, reach: 0, isBehind: true },
  // The changed blocks as a whole. `<!-- a` is written `\<!-- a` when the line that closed the comment is removed.
  { write: writeAnew, reach: 0 },
  // With an empty line that the page does not have. Text that touched `</details>` above it would be read as HTML.
  { write: writeChange, reach: 0, keepsGaps: true },
  // As in a new file. When "1. e" becomes the text "e", what was indented below that item must lose its indent.
  { write: writePlainly, reach: 4 },
]

/** A way to read the written text. `unitsOfNewFile` is what it makes of the page as a new file would have it. */
interface Reading {
  read: (text: string) => readonly Unit[]
  unitsOfNewFile: () => readonly Unit[]
}

/**
 * Writes a changed page into the text that its file has so far (`source`). What was not changed keeps its bytes: people
 * keep these files under version control, and other programs read more in them than a page can hold.
 *
 * Example: the file says "* one\n* __two__", and in the page "one" was changed to "once". The answer is
 * "* once\n* __two__", while `writeMarkdown` would answer "- once\n- **two**".
 *
 * - `readPieces` divides the file into pieces, such as the line "* one", and `toUnits` the page into units, such as the
 *   list item "once".
 * - `findStretches` compares them. Kept stretches are copied, and changed ones are written in one of the `attempts`.
 * - The text is read again. If that does not give the page, the next attempt follows, and at last the page is written
 *   as if it were new.
 *
 * A last line that was changed ends like all others. One that was not keeps its bytes.
 */
export function writeOverSource(page: Node, source: string, defaultLineEnd: string, given: ConversionContext): string {
  const text = writeChanges(page, source, defaultLineEnd, given)
  const [last, lastBefore] = [text, source].map(lastLineOf)
  const isEnded = !last || last === lastBefore
  return isEnded ? text : text + lineEndOf(source, defaultLineEnd)
}

function lastLineOf(text: string): string {
  return text.slice(Math.max(text.lastIndexOf('\n'), text.lastIndexOf('\r')) + 1)
}

function writeChanges(page: Node, source: string, defaultLineEnd: string, given: ConversionContext): string {
  const lines = splitLines(nameArrivedImages(source, page, given))
  const ends = source.match(/\r\n|\n|\r/g) ?? []
  const lineEnd = lineEndOf(source, defaultLineEnd)
  const context = {
    ...given,
    spellings: new Spellings(source, page),
    definitions: findFollowed(findDefinitions(lines), page),
  }
  const blocks = withoutLineEnd(page.content.content)
  const units = toUnits(blocks)
  const hasNested = toUnits(blocks, true).length > units.length
  const goneNames = findGoneNames(context.definitions, page)
  const compare = (splitsItems: boolean) => {
    const pieces = readPieces(lines, ends, context, splitsItems)
    const stretches = findStretches(pieces, withoutImpliedEnd(toUnits(blocks, splitsItems), pieces))
    return {
      pieces,
      stretches: goneNames.size ? stretches.map(stretch => markLostAddress(stretch, goneNames)) : stretches,
    }
  }
  const [byItem, byBlock] = [once(() => compare(true)), once(() => compare(false))]

  const newFile = once(() => writeMarkdown(page, context))
  // The text is read with the addresses that the file defined before, and with its own. When `[p]: Plan.md` is edited,
  // the links `[plan][p]` of the page still have the old address, so only the first reading finds them unchanged. When
  // it becomes `[p]: Plan.md or so`, it defines nothing any more, and only the second reading takes its `[p]` for text.
  const readings = [context.definitions, {}].map(definitions => {
    const read = (text: string) => toUnits(readMarkdown(text, context, definitions).content.content)
    return { read, unitsOfNewFile: once(() => read(newFile())) }
  })
  // Changed blocks must not refer to names that the page no longer defines.
  const presentContext = { ...context, definitions: findDefinitions(textsOf(page)) }
  for (const { write, reach, keepsGaps, splitsItems, isBehind } of attempts) {
    if (splitsItems && !hasNested) continue
    const { pieces, stretches } = splitsItems ? byItem() : byBlock()
    const tried = widenChanges(stretches, pieces, reach)
    const models = findListModels(tried)
    const written = tried.map((stretch, at) => {
      if (stretch.isKept) return keepPiece(stretch.pieces[0]!, stretch.units[0]!, models)
      const next = tried[at + 1]?.units[0]!.node
      return write(
        { ...stretch, next },
        models,
        presentContext,
        stretch.hasLostAddress ? context : presentContext,
        isBehind,
      )
    })
    const ruled = withStarredRules(tried, written, pieces)
    const lines = keepsGaps ? withGaps(tried, ruled, pieces) : ruled
    const text = joinStretches(tried, lines, pieces, lineEnd, write !== writeChange)
    if (keepsGaps ? isSameApartFromGaps(readings[0]!.read(text), units) : saysTheSame(text, units, readings))
      return text
  }
  return newFile().replaceAll('\n', lineEnd)
}

/**
 * The definitions of the file. When `[p]: Plan.md` becomes `[p]: Aim.md`, the editor gives the links `[plan][p]` the new
 * address. Where it has done so, that counts as the one in the file, so that these links are found unchanged.
 */
function findFollowed(former: LinkDefinitions, page: Node): LinkDefinitions {
  if (!Object.keys(former).length) return former
  const present = findDefinitions(textsOf(page))
  const followed = Object.assign(Object.create(null), former) as LinkDefinitions
  page.descendants(({ marks }) => {
    for (const { attrs } of marks) {
      const name = String(attrs.reference ?? '').toLowerCase()
      const { [name]: definition } = former
      if (definition && present[name]?.href === attrs.href) followed[name] = { ...definition, href: String(attrs.href) }
    }
  })
  return followed
}

/**
 * The names of definitions, such as `[p]: Plan.md`, that were removed from the page. A line that still begins with
 * `[p]` is only being edited.
 */
function findGoneNames(definitions: LinkDefinitions, page: Node): ReadonlySet<string> {
  const names = Object.keys(definitions)
  if (!names.length) return new Set()
  const texts = textsOf(page).map(text => text.trimStart().replace(/\s+/g, ' ').toLowerCase())
  const present = new Set(texts.map(text => /^\[([^\]]*)\]/.exec(text)?.[1]))
  return new Set(names.filter(name => !present.has(name)))
}

/** The one that most lines of the file have. */
function lineEndOf(source: string, defaultLineEnd: string): string {
  const ends = source.match(/\r\n|\n|\r/g) ?? []
  const withReturn = ends.filter(end => end === '\r\n').length
  return (withReturn * 2 > ends.length ? '\r\n' : ends.find(end => end !== '\r\n')) ?? defaultLineEnd
}

/**
 * Every page ends with a paragraph. Below a list at the very end of a file it is empty and stands for no line, so it is
 * not compared with one.
 */
function withoutImpliedEnd(units: Unit[], pieces: readonly Piece[]): Unit[] {
  const isBlock = (unit: Unit | undefined) => unit !== undefined && unit.node.type.name !== 'paragraph'
  const isImplied =
    isBlock(pieces.at(-1)?.units.at(-1)) && isBlock(units.at(-2)) && isEmptyParagraph(units.at(-1)!.node)
  return isImplied ? units.slice(0, -1) : units
}

/**
 * Directly below a text, `---` makes a heading of it in other programs. A rule is written `***` where a change has
 * brought a text there.
 */
function withStarredRules(stretches: Stretch[], written: string[][], pieces: readonly Piece[]): string[][] {
  const piecesAbove = new Map(pieces.map((piece, at) => [piece, pieces[at - 1]]))
  return written.map((lines, at) => {
    const rule = stretches[at]!
    const isDashed = rule.isKept && /^ {0,3}-{3,}[ \t]*$/.test(lines[0]!)
    const isNew = isDashed && endsWithText(stretches[at - 1]) && !endsWithText(piecesAbove.get(rule.pieces[0]!))
    return isNew ? ['***'] : lines
  })
}

function endsWithText(part: { units: readonly Unit[] } | undefined): boolean {
  const last = part?.units.at(-1)
  return last !== undefined && !last.list && isText(last.node)
}

/**
 * Adds an empty line between two blocks where the file had one that has been removed or written into. Example: "n"
 * typed into the empty line below `</details>` would belong to the HTML if it touched it.
 */
function withGaps(stretches: Stretch[], written: string[][], pieces: readonly Piece[]): string[][] {
  const indexes = new Map(pieces.map((piece, at) => [piece, at]))
  const isGap = (index: number) => pieces[index]?.units.every(unit => !isFilled(unit)) ?? false
  return written.map((lines, at) => {
    const [stretch, next] = [stretches[at]!, stretches[at + 1]]
    const last = stretch.units.at(-1)!
    if (!next || !isFilled(last) || isSetApart(last) || !isFilled(next.units[0]!)) return lines
    const [above, below] = [indexes.get(stretch.pieces.at(-1)!), indexes.get(next.pieces[0]!)]
    return isGap((above ?? NaN) + 1) || isGap((below ?? NaN) - 1) ? [...lines, ''] : lines
  })
}

/** Whether the text reads back as the page, apart from empty lines. */
function isSameApartFromGaps(found: readonly Unit[], meant: readonly Unit[]): boolean {
  const [one, other] = [found.filter(isFilled), meant.filter(isFilled)]
  return one.length === other.length && one.every((unit, at) => isSameUnit(unit, other[at]))
}

/**
 * The text of the file, with the line ends that its lines had. Blocks that need an empty line between them get one, as
 * a list and the text below it do, unless they touched each other in the file. With `setsChangesApart` changed ones
 * always get it.
 */
function joinStretches(
  stretches: Stretch[],
  written: string[][],
  pieces: readonly Piece[],
  lineEnd: string,
  setsChangesApart: boolean,
): string {
  const lastFilled = stretches.findLastIndex(({ units }) => units.some(isFilled))
  const following = new Map(pieces.map((piece, at) => [piece, pieces[at + 1]]))
  const nextFilled = findNextFilled(stretches)
  const parts: string[] = []
  stretches.forEach((stretch, at) => {
    const ends = stretch.pieces.flatMap(piece => piece.ends)
    const hasSameLines = stretch.pieces.flatMap(piece => piece.lines).length === written[at]!.length
    written[at]!.forEach((line, index) => parts.push(line, (hasSameLines && ends[index]) || lineEnd))

    const [next, former] = [stretches[at + 1], stretch.pieces.at(-1)]
    if (next && stretch.isKept && former?.missingFence) parts.push(former.missingFence, lineEnd)
    const last = stretch.units.findLast(isFilled)
    if (!next || at >= lastFilled || !last || goesOnWithList(next.units[0]!)) return
    if (!isSetApart(last) && !joinsText(last, written[nextFilled[at]!] ?? [])) return
    const isAsBefore = former && following.get(former) === next.pieces[0] && last === stretch.units.at(-1)
    if (isAsBefore && touches(former, last, next) && (next.isKept || !setsChangesApart)) return
    parts.push(former?.separator?.line ?? '', former?.separator?.end ?? lineEnd)
  })
  return parts.slice(0, -1).join('')
}

/** For each stretch the place of the next one below it that is more than empty lines. */
function findNextFilled(stretches: readonly Stretch[]): number[] {
  const places: number[] = []
  let next = stretches.length
  for (let at = stretches.length - 1; at >= 0; at--) {
    places[at] = next
    if (stretches[at]!.units.some(isFilled)) next = at
  }
  return places
}

/** Whether these two blocks touched each other in the file, and may still do so. */
function touches(former: Piece, last: Unit, { units, pieces }: Stretch): boolean {
  const below = pieces[0]?.units[0]
  if (!below || former.separator || isSetApart(former.units.at(-1)!) !== isSetApart(last)) return false
  return !goesOnWithList(below) && isFilled(below) && isFilled(units[0]!)
}

function isFilled({ node }: Unit): boolean {
  return !isEmptyParagraph(node)
}

/**
 * Whether the text reads back as the page. Some blocks never do, even in a new file: the text "https://a.org" becomes a
 * link. For these it is enough to read back as they do there.
 */
function saysTheSame(text: string, meant: readonly Unit[], readings: readonly Reading[]): boolean {
  const found = readings.map(({ read }) => once(() => read(text)))
  const isSame = (units: readonly Unit[], others: readonly Unit[], at: number) =>
    units.length === others.length && isSameUnit(units[at]!, others[at])
  return found[0]!().every((_unit, at) =>
    readings.some(({ unitsOfNewFile }, reading) => {
      const units = found[reading]!()
      return isSame(units, meant, at) || isSame(units, unitsOfNewFile(), at)
    }),
  )
}
