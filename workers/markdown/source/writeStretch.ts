import type { Node } from '@tiptap/pm/model'
import { columnsOf, isBlank, listItemPattern, needsGapBelowText, setApart } from '@/shared/markdown/blockStarts'
import { createNode, isEmptyParagraph, isText } from '@/shared/markdown/pageNodes'
import type { ConversionContext } from '../ConversionContext'
import { blocksBelow, writeBlocks } from '../writer/writeBlocks'
import { indentPerLevel, writeList } from '../writer/writeList'
import { applyChange } from './applyChange'
import type { Stretch } from './findStretches'
import type { Piece } from './readPieces'
import { depthOf, goesOnWithList, numberOf, type Unit } from './units'

/**
 * For each list of the page a line that the file has of it, such as "* a". New items take their sign and indent from
 * it: "- b" below "* a" would begin another list.
 */
export type ListModels = ReadonlyMap<Node | undefined, string>

export function findListModels(stretches: readonly Stretch[]): ListModels {
  const models = new Map<Node | undefined, string>()
  for (const { units, pieces } of stretches.toSorted((one, other) => Number(other.isKept) - Number(one.isKept))) {
    for (const unit of units) {
      const { list } = unit
      const model = list && !models.has(list) && pieces.find(({ units: [former] }) => isLike(former, unit))
      if (model) models.set(list, model.lines[0]!)
    }
  }
  return models
}

function isLike(former: Unit | undefined, unit: Unit): boolean {
  return former?.list?.type === unit.list?.type && depthOf(former!) === depthOf(unit)
}

/**
 * The lines of a piece that is kept. In a counted list the number may change: "2. b" becomes "3. b" below a new item.
 * Lists whose items are all "1." stay so.
 */
export function keepPiece({ lines, units: [former] }: Piece, unit: Unit, models: ListModels): string[] {
  if (!unit.list || !former) return lines
  const written = parseInt(lines[0]!, 10)
  const number = unit.index === 0 || written === numberOf(former) ? numberOf(unit) : written
  return [withMarker(lines[0]!, number, models.get(unit.list)), ...lines.slice(1)]
}

/** The changed blocks as in a new file, but with the indent by which they belong to a list item above them. */
export function writeAnew({ units, pieces, next }: Stretch, models: ListModels, context: ConversionContext): string[] {
  const indent = columnsOf(indentOf(pieces))
  const column = Math.max(0, ...(pieces[0]?.columnsAbove ?? []).filter(column => column <= indent))
  // Items have their indent from their list, and a paragraph holds its own.
  const margin = units.some(({ list, node }) => list || hasOwnIndent(node)) ? '' : ' '.repeat(column)
  return indented(writeUnits(units, models, context, next, pieces[0]?.columnsAbove), margin)
}

/** The changed blocks as in a new file, without an indent: the list item to which they belonged may be gone. */
export function writePlainly({ units, next }: Stretch, _models: ListModels, context: ConversionContext): string[] {
  const blocks: Node[] = []
  for (let at = 0; at < units.length;) {
    const first = units[at]!
    const start = at++
    if (first.list) while (units[at]?.list === first.list) at++
    const items = units.slice(start, at).map(({ node }) => node)
    blocks.push(first.list ? createNode(first.list.type.name, { start: numberOf(first) }, items) : first.node)
  }
  return writeBlocksAbove(next, blocks, context, [])
}

/**
 * The lines of the file with nothing but the change made in them: `* __a__ word` becomes `* __a__ words`.
 *
 * The former units are written with `formerContext`. If the line `[p]: Plan.md` was removed, that one still has it, so
 * that `[plan][p]` is seen to become `[plan](Plan.md)`.
 */
export function writeChange(
  stretch: Stretch,
  models: ListModels,
  context: ConversionContext,
  formerContext: ConversionContext,
  isBehind?: boolean,
): string[] {
  const { units, pieces, next } = stretch
  if (!pieces.length) return writeAnew(stretch, models, context)
  const former = pieces.flatMap(piece => piece.units)
  const isOwn = [...former, ...units].some(({ list, node }) => list || hasOwnIndent(node))
  const indent = isOwn ? '' : indentOf(pieces)
  const source = linesOf(pieces).map(line => (line.startsWith(indent) ? line.slice(indent.length) : line))
  const formerModels = findListModels([{ units: former, pieces, isKept: true }])
  const [{ columnsAbove } = { columnsAbove: [] }] = pieces
  const before = writeUnits(former, formerModels, formerContext, next, columnsAbove)
  const after = writeUnits(units, models, context, next, columnsAbove)
  return indented(applyChange(source, before, after, isBehind), indent)
}

export function isSetApart({ list, node }: Unit): boolean {
  return setApart.has((list ?? node).type.name)
}

/** Whether other programs would take the first line below for a part of this text, as they do with "2. b". */
export function joinsText({ list, node }: Unit, below: readonly string[]): boolean {
  return !list && isText(node) && needsGapBelowText(below.find(line => !isBlank(line)) ?? '')
}

function writeUnits(
  units: readonly Unit[],
  models: ListModels,
  context: ConversionContext,
  next: Node | undefined,
  columnsAbove: readonly number[] = [],
): string[] {
  const lastFilled = units.findLastIndex(({ node }) => !isEmptyParagraph(node))
  const lines: string[][] = []
  for (let at = 0; at < units.length;) {
    const start = at++
    const first = units[start]!
    if (!first.list) while (at < units.length && !units[at]!.list && !isSetApart(units[at - 1]!)) at++
    const blocks = units.slice(start, at).map(({ node }) => node)
    const written = first.list
      ? writeItem(first, first.list, models, context)
      : writeBlocksAbove(units[at]?.node ?? next, blocks, context, start === 0 ? columnsAbove : [])
    const above = units.slice(0, start).findLast(({ node }) => !isEmptyParagraph(node))
    if (above && joinsText(above, written)) lines.push([''])
    lines.push(written)
    if (at <= lastFilled && isSetApart(units[at - 1]!) && !goesOnWithList(units[at]!)) lines.push([''])
  }
  return lines.flat()
}

function writeBlocksAbove(
  next: Node | undefined,
  blocks: readonly Node[],
  context: ConversionContext,
  columnsAbove: readonly number[],
): string[] {
  const below = blocks.at(-1)!.type.name === 'paragraph' ? blocksBelow(next) : []
  const lines = writeBlocks(createNode('doc', null, [...blocks, ...below]), context, columnsAbove)
  return lines.slice(0, lines.length - below.length)
}

function writeItem(unit: Unit, list: Node, models: ListModels, context: ConversionContext): string[] {
  const model = models.get(list) ?? createModel(unit, models)
  const [first = '', ...nested] = writeList(createNode(list.type.name, { start: numberOf(unit) }, [unit.node]), context)
  return indented([withMarker(first, numberOf(unit), model), ...nested], /^[ \t]*/.exec(model ?? '')![0])
}

/** For a new list within an item: indented as in a new file, with the sign of the list around it. */
function createModel({ list, parent }: Unit, models: ListModels): string | undefined {
  if (!parent) return undefined
  const above = models.get(parent.list) ?? createModel(parent, models) ?? ''
  const [, indent = '', marker = ''] = listItemPattern.exec(above) ?? []
  const step = Math.max(indentPerLevel, `${numberOf(parent)}. `.length)
  const ownMarker = list!.type.name === 'bulletList' ? '-' : '1.'
  return indent + ' '.repeat(step) + (marker && parent.list!.type === list!.type ? marker : ownMarker)
}

function withMarker(line: string, number: number, model = line): string {
  const sign = listItemPattern.exec(model)?.[2]?.at(-1) ?? ''
  return line.replace(/(?<!\d)(\d*)[-*+.)]/, (_marker, digits: string) => {
    return (digits && Number(digits) !== number ? number : digits) + sign
  })
}

function hasOwnIndent(node: Node): boolean {
  return node.type.name === 'paragraph' && node.childCount > 0
}

function linesOf(pieces: readonly Piece[]): string[] {
  return pieces.flatMap(({ lines, separator }, at) =>
    separator && at < pieces.length - 1 ? [...lines, separator.line] : lines,
  )
}

/** The white space with which all lines begin. */
function indentOf(pieces: readonly Piece[]): string {
  const lines = linesOf(pieces).filter(line => !isBlank(line))
  let indent = /^[ \t]*/.exec(lines[0] ?? '')![0]
  for (const line of lines) while (!line.startsWith(indent)) indent = indent.slice(0, -1)
  return indent
}

function indented(lines: string[], indent: string): string[] {
  return indent ? lines.map(line => line && indent + line) : lines
}
