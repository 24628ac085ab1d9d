import type { Node } from '@tiptap/pm/model'
import { needsGapBelowText, setApart } from '@/shared/markdown/blockStarts'
import { createNode, isEmptyParagraph, isText } from '@/shared/markdown/pageNodes'
import { openColumnsOf } from '@/shared/markdown/readList'
import type { ConversionContext } from '../ConversionContext'
import { writeCodeBlock, writeDiagram, writeFormula } from './writeCodeBlock'
import { writeEmbed } from './writeEmbed'
import { writeHeading } from './writeHeading'
import { writeList } from './writeList'
import { writeLiteralLines } from './writeLiteralLines'
import { writeParagraphs } from './writeParagraphs'
import { writeTable } from './writeTable'

/** Writes the blocks of a page or a quote as lines. For `columnsAbove` see `openColumnsOf`. */
export function writeBlocks(parent: Node, context: ConversionContext, columnsAbove: readonly number[] = []): string[] {
  const lines: string[] = []
  const lastFilled = findLastFilled(parent)
  let columns = columnsAbove
  let isBelowText = false

  for (let at = 0; at < parent.childCount;) {
    const block = parent.child(at)
    const { written, count } = writeFrom(parent, at, context, columns)
    // Otherwise it is `***`: directly below a line `---` would make a heading of it.
    if (block.type.name === 'horizontalRule' && lines.at(-1) === '') written[0] = '---'
    if (isBelowText && needsGapBelowText(written[0] ?? '')) lines.push('')
    if (!isEmptyParagraph(block)) isBelowText = isText(parent.child(at + count - 1))
    for (const line of written) lines.push(line)
    at += count

    if (setApart.has(block.type.name) && at <= lastFilled) lines.push('')
    if (block.type.name.endsWith('List')) columns = openColumnsOf(written, [])
    else if (!/^(?:\s|$)/.test(written.at(-1) ?? '')) columns = []
  }
  return lines
}

function findLastFilled(parent: Node): number {
  let last = parent.childCount - 1
  while (last >= 0 && isEmptyParagraph(parent.child(last))) last--
  return last
}

/** Writes the next block, or all paragraphs that touch each other, with the images between them. */
function writeFrom(
  parent: Node,
  at: number,
  context: ConversionContext,
  columnsAbove: readonly number[],
): { written: string[]; count: number } {
  const block = parent.child(at)
  if (block.type.name !== 'paragraph' || isEmptyParagraph(block))
    return { written: writeBlock(block, context), count: 1 }

  const literal = writeLiteralLines(parent, at, context)
  if (literal.length) return { written: literal, count: literal.length }
  const run = collectParagraphs(parent, at, context)
  const below = blocksBelow(parent.maybeChild(at + run.length))
  const written = writeParagraphs(run, context, columnsAbove, below)
  return { written: written.map((line, at) => (at > 0 ? escapeDashes(line) : line)), count: run.length }
}

/** Two dashes, as above the name in a mail, would make a heading of the line above them in other programs. */
function escapeDashes(line: string): string {
  return line.replace(/^--(?=[ \t]*$)/, '\\--')
}

/**
 * Stands for what follows a text. The text is tried out together with it, because HTML that is left open, such as
 * `<!--`, would swallow the next block. Any block will do. Below an empty line there has to be one too, since a comment
 * goes on past that.
 */
export function blocksBelow(next: Node | null | undefined): Node[] {
  if (!next) return []
  const block = createNode('heading')
  if (isEmptyParagraph(next)) return [next, block]
  return next.type.name === 'paragraph' ? [] : [block]
}

/** Paragraphs that touch each other, with the images between them. */
function collectParagraphs(parent: Node, start: number, context: ConversionContext): Node[] {
  const run: Node[] = []
  for (let at = start; at < parent.childCount; at++) {
    const block = parent.child(at)
    if (block.type.name === 'paragraph' ? isEmptyParagraph(block) : !writeEmbed(block, context)) break
    if (run.length && block.isTextblock && writeLiteralLines(parent, at, context).length) break
    run.push(block)
  }
  return run
}

function writeBlock(block: Node, context: ConversionContext): string[] {
  switch (block.type.name) {
    case 'paragraph':
      return ['']
    case 'heading':
      return [writeHeading(block, context)]
    case 'bulletList':
    case 'orderedList':
      return writeList(block, context)
    case 'blockquote':
      return writeBlocks(block, context).map(line => `> ${line}`)
    case 'codeBlock':
      return writeCodeBlock(block)
    case 'mermaid-component':
      return writeDiagram(block)
    case 'blockKatex':
      return writeFormula(block)
    case 'horizontalRule':
      return ['***']
    case 'table':
      return writeTable(block, context)
    default: {
      const embed = writeEmbed(block, context)
      return embed === null ? [] : [embed]
    }
  }
}
