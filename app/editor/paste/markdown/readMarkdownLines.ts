import type { Node, Schema } from '@tiptap/pm/model'
import { createId } from '@/shared/createId'
import type { BlockReading, TextPlace } from '@/shared/markdown/BlockReading'
import { createText } from '@/shared/markdown/pageNodes'
import { readBlocks } from '@/shared/markdown/readBlocks'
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
 * page. The signs within a text are left to the rules of the editor. For `due` see `markOtherNumbers`.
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
  const blocks = readBlocks(
    paragraphs.map(({ content }) => source.write(content)),
    reading,
  ).map(block => readLoneTask(block, reading) ?? block)
  return blocks.some(({ type }) => type.name !== 'paragraph') ? blocks.map(block => source.restore(block)) : null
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
