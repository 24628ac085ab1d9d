import type { Node } from '@tiptap/pm/model'
import { escapeBlockStart, indentedPattern, isBlank, startsBlock, startsWithLoneTag } from '../blockStarts'
import type { ConversionContext } from '../ConversionContext'
import { createNode, createParagraph, createText, isEmptyParagraph } from '../pageNodes'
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
  const isRead = (lines: readonly string[], meant: readonly Node[], isLast = true) => {
    const others = [...(isLast ? below : []), ...(lines.some(line => line.includes('$$')) ? formulaEnd : [])]
    const otherLines = others.map(block => (isEmptyParagraph(block) ? '' : block.textContent || '#'))
    const found = readBack([...lines.join('\n').split('\n'), ...otherLines], context, columnsAbove)
    return isSameRun(found, [...meant, ...others], context)
  }

  const plain = blocks.map(block => write(block, cautions[0]!))
  if (isRead(plain, blocks)) return plain

  const careful = blocks.map((block, at) => {
    const isLast = at === blocks.length - 1
    if (!block.isTextblock || isRead([plain[at]!], [block], isLast)) return plain[at]!
    const candidates = cautions.slice(1).map(caution => write(block, caution))
    return candidates.find(line => isRead([line], [block], isLast)) ?? candidates.at(-1)!
  })
  if (isRead(careful, blocks)) return careful

  // Mostly there is one line whose markup goes on into the next. The others stay as they are.
  const mostCareful = blocks.map(block => write(block, cautions.at(-1)!))
  const candidates = mostCareful.map((line, at) => careful.with(at, line))
  return candidates.find(lines => isRead(lines, blocks)) ?? mostCareful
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

function isSameRun(found: readonly Node[], meant: readonly Node[], context: ConversionContext): boolean {
  return found.length === meant.length && found.every((block, at) => isSameBlock(block, meant[at]!, context))
}

function isSameBlock(found: Node, meant: Node, context: ConversionContext): boolean {
  if (!meant.isTextblock) return !found.isTextblock
  return found.type === meant.type && isSameText(found.content.content, meant.content.content, context)
}
