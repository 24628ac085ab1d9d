import type { Node, Schema } from '@tiptap/pm/model'
import { createId } from '@/shared/createId'
import type { BlockReading, TextPlace } from '@/shared/markdown/BlockReading'
import { createText } from '@/shared/markdown/pageNodes'
import { readSpans } from '@/shared/markdown/readBlocks'
import { readTask } from '@/shared/markdown/readTask'
import { MOST_ELEMENTS } from '@/shared/pageHtml/isTooLargeToDraw'
import type { Line } from './Line'
import { isWrapped } from './isWrapped'
import { markOtherNumbers } from './markOtherNumbers'
import { PastedSource } from './PastedSource'

/**
 * What is more than text only in files: ">>> a" in a program, "1986. Then", a lone "-" or "7.", and the line below the names
 * of columns ("---- ---").
 */
const plainText = /^[ \t]*(?:>(?!>?(?:\s|$))|\d{4,}[.)]|(?:[-*+]|\d+[.)]|-+(?:[ \t]+-+)+[ \t]*)$)/

const taskPattern = /^\s?\[[ xX]?\]\s/

/**
 * Reads pasted lines as a file is read. Returns the blocks, or null if the lines contain no markdown, or are too many for a
 * page. The signs within a text are left to the rules of the editor. Lines for which it has no block, such as those of a
 * table in a quick note, stay as they are. For `due` see `markOtherNumbers`.
 *
 * Example: the lines "# Trip" and "- Pack" become a heading and a list.
 */
export function readMarkdownLines(paragraphs: readonly Node[], schema: Schema, due?: number): Node[] | null {
  if (paragraphs.length > MOST_ELEMENTS) return null
  const source = new PastedSource(schema)
  const readText = (text: string, place?: TextPlace) => {
    const lines = place === 'cell' ? text.replace(/<br *\/?>/gi, '\n') : text
    return lines ? [createText(lines)] : []
  }
  const reading: BlockReading = {
    taskIds: new Set(),
    idOnPage: createId,
    pasted: {
      markText: lines => markText(lines, source, due),
      isWrapped: (above, line) => isWrapped(source.wordsOf(above), source.wordsOf(line)),
    },
    readText,
    readLiteral: readText,
  }
  const lines = paragraphs.map(({ content }) => source.write(content))
  const blocks = [...readSpans(markText(lines, source, due), reading)].flatMap(({ blocks, start, end, isSeparated }) =>
    blocks.every(block => isKnown(block, schema))
      ? blocks.map(block => source.restore(readLoneTask(block, reading) ?? block))
      : paragraphs.slice(start, isSeparated ? end + 1 : end),
  )
  return blocks.some(({ type }) => type.name !== 'paragraph') ? blocks : null
}

function isKnown({ type, children }: Node, schema: Schema): boolean {
  return type.name in schema.nodes && children.every(child => isKnown(child, schema))
}

/** In a file only an item is a task. */
function readLoneTask({ type, textContent }: Node, reading: BlockReading): Node | null {
  return type.name === 'paragraph' && taskPattern.test(textContent) ? readTask(textContent.trimStart(), reading) : null
}

function markText(texts: readonly string[], source: PastedSource, due?: number): string[] {
  const lines = texts.map((text): Line => ({ text }))
  markOtherNumbers(lines, due)
  return lines.map(({ text, isText }) => (isText || plainText.test(text) ? source.asText(text) : text))
}
