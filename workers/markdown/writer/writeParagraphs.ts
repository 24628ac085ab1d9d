import type { Node } from '@tiptap/pm/model'
import {
  escapeBlockStart,
  indentedPattern,
  isBlank,
  startsBlock,
  startsWithLoneTag,
} from '@/shared/markdown/blockStarts'
import { createNode, createParagraph, createText, isEmptyParagraph } from '@/shared/markdown/pageNodes'
import { longestRun } from '@/shared/markdown/readBlocks'
import type { ConversionContext } from '../ConversionContext'
import { mayHoldMarkup } from '../reader/inline/readInline'
import { findHtmlNames } from './htmlInText'
import { isSameText } from './isSameText'
import { readBack } from './readBack'
import { cautions, type Caution, type Writing } from './Writing'
import { writeEmbed } from './writeEmbed'
import { writeInline } from './writeInline'

/**
 * Writes paragraphs that touch each other, and the images between them, as a line each. They are first written without
 * escaping anything and read back. Only if that gives something else are single lines escaped, and at last all of them.
 *
 * They are read back together, because the "*" of one line may pair with that of the next, and with the blocks `below`,
 * which HTML in the text must not swallow.
 */
export function writeParagraphs(
  blocks: readonly Node[],
  context: ConversionContext,
  columnsAbove: readonly number[],
  below: readonly Node[],
): string[] {
  if (blocks.every(block => isPlain(block) || !block.isTextblock))
    return blocks.map(block => writeEmbed(block, context) ?? block.textContent)

  const htmlNames = findHtmlNames(blocks.map(block => block.textContent).join('\n'))
  const write = (block: Node, caution: Caution) =>
    writeEmbed(block, context) ?? writeParagraph(block.content.content, { context, caution, htmlNames })
  const mostCareful = () => blocks.map(block => write(block, cautions.at(-1)!))
  // Every line is a paragraph to the reader, so a text with line breaks is never read back as itself.
  if (blocks.some(({ textContent }) => textContent.includes('\n'))) return mostCareful()

  /** The place of the first block that is read back as something else, or -1. */
  const findWrong = (lines: readonly string[], meant: readonly Node[], isLast = true) => {
    const others = [...(isLast ? below : []), ...(lines.some(line => line.includes('$$')) ? formulaEnd : [])]
    const otherLines = others.map(block => (isEmptyParagraph(block) ? '' : block.textContent || '#'))
    const found = readBack([...lines.join('\n').split('\n'), ...otherLines], context, columnsAbove)
    return findDifference(found, [...meant, ...others], context)
  }
  const isRead = (line: string, at: number) => findWrong([line], [blocks[at]!], at === blocks.length - 1) < 0

  const plain = blocks.map(block => write(block, cautions[0]!))
  if (findWrong(plain, blocks) < 0) return plain

  const careful = blocks.map((block, at) => {
    if (!block.isTextblock || (blocks.length > 1 && isRead(plain[at]!, at))) return plain[at]!
    let line = ''
    for (const caution of cautions.slice(1)) {
      line = write(block, caution)
      if (isRead(line, at)) break
    }
    return line
  })
  const wrong = blocks.length > 1 ? findWrong(careful, blocks) : -1
  if (wrong < 0) return careful

  // Mostly there is one line whose markup goes on into the next. The others stay as they are.
  const lines = mostCareful()
  const [start, end] = [wrong - (wrong % longestRun), wrong - (wrong % longestRun) + longestRun]
  const [meant, written] = [blocks.slice(start, end), careful.slice(start, end)]
  const place = written.findIndex(
    (_line, at) => findWrong(written.with(at, lines[start + at]!), meant, end >= blocks.length) < 0,
  )
  const changed = careful.with(start + Math.max(0, place), lines[start + Math.max(0, place)]!)
  return place >= 0 && findWrong(changed, blocks) < 0 ? changed : lines
}

/** A "$$" in the text may pair with the first one of a formula further down, so it is read back with one below it. */
const formulaEnd = [createNode('heading'), createParagraph([createText('$$')])]

function isPlain(paragraph: Node): boolean {
  const { firstChild, childCount } = paragraph
  if (childCount !== 1 || !firstChild!.isText || firstChild!.marks.length) return false
  const text = firstChild!.text!
  return !mayHoldMarkup(text) && !startsBlock(text) && !text.includes('\n') && !isBlank(text)
}

/** A backslash at the end of a line, which other programs take for a line break. It is escaped. */
const lastBackslash = /(?<!\\)((?:\\\\)*)\\$/

function writeParagraph(nodes: readonly Node[], writing: Writing): string {
  const line = writeInline(nodes, writing).replace(lastBackslash, '$1\\\\')
  return writing.caution.signs ? escapeStart(line) : line
}

/** Keeps a line from being a heading, a list item or code. */
function escapeStart(line: string): string {
  if (isBlank(line) || indentedPattern.test(line)) return `&#${line.charCodeAt(0)};${line.slice(1)}`
  if (!startsBlock(line) && !startsWithLoneTag(line)) return line
  return escapeBlockStart(line)
}

function findDifference(found: Iterable<Node>, meant: readonly Node[], context: ConversionContext): number {
  let at = 0
  for (const block of found) {
    if (!meant[at] || !isSameBlock(block, meant[at]!, context)) return at
    at++
  }
  return at < meant.length ? at : -1
}

function isSameBlock(found: Node, meant: Node, context: ConversionContext): boolean {
  if (!meant.isTextblock) return !found.isTextblock
  return found.type === meant.type && isSameText(found.content.content, meant.content.content, context)
}
