import type { Node } from '@tiptap/pm/model'
import { indentedPattern, startsBlock } from '../blockStarts'
import type { ConversionContext } from '../ConversionContext'
import { mayHoldMarkup } from '../reader/inline/readInline'
import { isSameText, prepareLine } from './compareText'
import { readBack } from './readBack'
import { cautions, type Caution } from './Writing'
import { writeInline } from './writeInline'

/**
 * Paragraphs that follow each other, a line each. They are read together, so together they are tried: first as they
 * are, then ever more carefully, until they read back as the same.
 */
export function writeParagraphs(paragraphs: readonly Node[], context: ConversionContext, afterList: boolean): string[] {
  if (paragraphs.every(isPlain)) return paragraphs.map(paragraph => paragraph.textContent)

  const meant = paragraphs.map(paragraph => prepareLine(paragraph.content))
  const plain = meant.map(nodes => writeParagraph(nodes, context, cautions[0]!))
  if (readsBack(plain, meant, context, afterList)) return plain

  const careful = meant.map((nodes, at) => {
    if (readsBack([plain[at]!], [nodes], context, afterList)) return plain[at]!
    const candidates = cautions.slice(1).map(caution => writeParagraph(nodes, context, caution))
    return candidates.find(line => readsBack([line], [nodes], context, afterList)) ?? candidates.at(-1)!
  })
  if (readsBack(careful, meant, context, afterList)) return careful
  return meant.map(nodes => writeParagraph(nodes, context, cautions.at(-1)!))
}

function isPlain(paragraph: Node): boolean {
  const { firstChild, childCount } = paragraph
  if (childCount !== 1 || !firstChild!.isText || firstChild!.marks.length) return false
  const text = firstChild!.text!
  return !mayHoldMarkup(text) && !startsBlock(text) && !text.includes('\n') && text.trim() !== ''
}

function writeParagraph(nodes: readonly Node[], context: ConversionContext, caution: Caution): string {
  const line = writeInline(nodes, { context, caution })
  return caution.escapes ? escapeStart(line) : line
}

/** Keeps a line from being a heading, a list item or code. */
function escapeStart(line: string): string {
  if (indentedPattern.test(line)) return `&#${line.charCodeAt(0)};${line.slice(1)}`
  if (!startsBlock(line)) return line
  return line.replace(/^([ \t]*\d*)(?=[^\\\w\s])/, '$1\\')
}

function readsBack(
  lines: readonly string[],
  meant: readonly (readonly Node[])[],
  context: ConversionContext,
  afterList: boolean,
): boolean {
  const found = readBack(lines.join('\n').split('\n'), context, afterList)
  return (
    found.length === meant.length &&
    found.every((block, at) => block.type.name === 'paragraph' && isSameText(block.content.content, meant[at]!))
  )
}
