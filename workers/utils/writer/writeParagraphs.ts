/*
 * Turns a run of neighbouring paragraph nodes into Markdown lines and checks them by parsing them
 * again. Text that cannot be taken for markup skips that check; the rest is written by
 * `writeParagraph` at a level from `cautions`. `readBack` and `isSameRun` then decide whether the
 * lines still give the same paragraphs.
 */
import type { Node } from '@tiptap/pm/model'
import { indentedPattern, isBlank, startsBlock } from '../blockStarts'
import type { ConversionContext } from '../ConversionContext'
import { mayHoldMarkup } from '../reader/inline/readInline'
import { findHtmlNames } from './htmlInText'
import { isSameText } from './isSameText'
import { readBack } from './readBack'
import { cautions, type Caution, type Writing } from './Writing'
import { writeInline } from './writeInline'

/**
 * Paragraphs that follow each other, a line each. They are read together, so together they are tried: first as they
 * are, then ever more carefully, until they read back as the same.
 */
export function writeParagraphs(
  paragraphs: readonly Node[],
  context: ConversionContext,
  columnsAbove: readonly number[],
): string[] {
  if (paragraphs.every(isPlain)) return paragraphs.map(paragraph => paragraph.textContent)

  const meant = paragraphs.map(paragraph => paragraph.content.content)
  const htmlNames = findHtmlNames(paragraphs.map(paragraph => paragraph.textContent).join('\n'))
  const write = (nodes: readonly Node[], caution: Caution) => writeParagraph(nodes, { context, caution, htmlNames })
  // Joining and splitting again gives `readBack` one entry per physical line, even where a written
  // paragraph holds a line break.
  const isRead = (lines: readonly string[], texts: readonly (readonly Node[])[]) =>
    isSameRun(readBack(lines.join('\n').split('\n'), context, columnsAbove), texts)

  const plain = meant.map(nodes => write(nodes, cautions[0]!))
  if (isRead(plain, meant)) return plain

  // Each paragraph is judged alone here, so one that already survives keeps its plain form and
  // only the others take on more escaping.
  const careful = meant.map((nodes, at) => {
    if (isRead([plain[at]!], [nodes])) return plain[at]!
    const candidates = cautions.slice(1).map(caution => write(nodes, caution))
    return candidates.find(line => isRead([line], [nodes])) ?? candidates.at(-1)!
  })
  // Lines that hold up alone can still affect each other once adjacent, so the whole run is read
  // again before the careful mix is accepted.
  return isRead(careful, meant) ? careful : meant.map(nodes => write(nodes, cautions.at(-1)!))
}

function isPlain(paragraph: Node): boolean {
  const { firstChild, childCount } = paragraph
  // An empty paragraph stops at the count, before `firstChild` is used.
  if (childCount !== 1 || !firstChild!.isText || firstChild!.marks.length) return false
  const text = firstChild!.text!
  return !mayHoldMarkup(text) && !startsBlock(text) && !text.includes('\n') && !isBlank(text)
}

function writeParagraph(nodes: readonly Node[], writing: Writing): string {
  const line = writeInline(nodes, writing)
  return writing.caution.signs ? escapeStart(line) : line
}

/** Keeps a line from being a heading, a list item or code. */
function escapeStart(line: string): string {
  // Leading whitespace cannot be escaped with a backslash, so the first character becomes a
  // numeric reference: a space turns into `&#32;`.
  if (isBlank(line) || indentedPattern.test(line)) return `&#${line.charCodeAt(0)};${line.slice(1)}`
  if (!startsBlock(line)) return line
  // The backslash goes after any digits, because it escapes only punctuation: `1. a` becomes `1\.
  // a`, and `# a` becomes `\# a`. A mark that already has one is left alone.
  return line.replace(/^([ \t]*\d*)(?=[^\\\w\s])/, '$1\\')
}

function isSameRun(found: readonly Node[], meant: readonly (readonly Node[])[]): boolean {
  // Comparing lengths first catches paragraphs that merged or split, and ensures `meant[at]`
  // exists.
  return (
    found.length === meant.length &&
    found.every((block, at) => block.type.name === 'paragraph' && isSameText(block.content.content, meant[at]!))
  )
}
