import type { Node, Schema } from '@tiptap/pm/model'
import { MOST_ELEMENTS } from '@/shared/pageHtml/isTooLargeToDraw'
import { readFormulaLines } from '@/shared/pageHtml/patterns'
import { languageOf } from '../../embeds/code/languageOf'
import { readMarker, readTaskLine, taskPattern, type Line } from './Line'
import { markOtherNumbers } from './markOtherNumbers'
import { readListLines } from './readListLines'
import { countTableLines, readTableLines } from './readTableLines'

/** The blocks that begin at a line, and the number of lines that they take. */
interface ReadBlock {
  blocks: Node[]
  count: number
}

type Reader = (lines: readonly Line[], at: number, schema: Schema) => ReadBlock | null

const headingPattern = /^ {0,3}(#{1,6})(?:\s+|$)/
const rulePattern = /^ {0,3}(?:-{3,}|\*{3,}|_{3,})$/
const quotePattern = /^ {0,3}>(?:\s|$|(?=>\s))/
/** Nobody quotes so deep. Each quote in a quote has a copy of the rest, and thousands of them would take all memory. */
const tooDeepPattern = /^(?: {0,3}>\s?){50}/
const fencePattern = /^([ \t]*)(`{3,}(?=[^`]*$)|~{3,})[ \t]*(\S*)/
/** Lines that end a list even without an empty line before them. */
const otherBlocks = [headingPattern, rulePattern, quotePattern, taskPattern]
/** Code and formulas also end a list, and may be indented like the text of an item. */
const indentedBlocks = [fencePattern, /^[ \t]*\$\$/]

/**
 * Reads pasted lines as markdown. Returns the blocks, or null if the lines contain no markdown, or are too many for a
 * page. Bold words, links and the like in the lines are kept. For `due` see `markOtherNumbers`.
 *
 * Example: the lines "# Trip" and "- Pack" become a heading and a list.
 */
export function readMarkdownLines(paragraphs: readonly Node[], schema: Schema, due?: number): Node[] | null {
  if (paragraphs.length > MOST_ELEMENTS) return null
  const lines = paragraphs.map(({ content }) => ({
    text: content.textBetween(0, content.size, '', '\uFFFC'),
    content,
  }))
  markOtherNumbers(lines, due)
  const blocks: Node[] = []
  let isMarkdown = false
  for (let at = 0; at < lines.length;) {
    const read = readBlock(lines, at, schema)
    blocks.push(...(read?.blocks ?? [paragraphs[at]!]))
    isMarkdown ||= read !== null
    at += read?.count ?? 1
    if (isSetApart(blocks.at(-1)!) && isSeparator(lines, at)) at++
  }
  return isMarkdown ? blocks : null
}

/** After these blocks one empty line only marks their end, and is left out. */
function isSetApart({ type }: Node): boolean {
  return ['bulletList', 'orderedList', 'blockquote'].includes(type.name)
}

function isSeparator(lines: readonly Line[], at: number): boolean {
  return at < lines.length - 1 && !lines[at]!.text.trim()
}

function readBlock(lines: readonly Line[], at: number, schema: Schema): ReadBlock | null {
  for (const read of [readCode, readFormula, readHeading, readRule, readQuote, readList, readTask, readTable]) {
    const block = read(lines, at, schema)
    if (block) return block
  }
  return null
}

/** The fences that nothing closes below a line: to look for that anew at each of thousands would take minutes. */
const unclosed = new WeakMap<readonly Line[], string[]>()

/**
 * Code between two fences ("```"). If the fences are indented, as in a list, the same indent is removed from the code.
 */
const readCode: Reader = (lines, at, schema) => {
  const [, indent = '', fence, language] = fencePattern.exec(lines[at]!.text) ?? []
  const unclosedAbove = unclosed.get(lines) ?? []
  if (!fence || unclosedAbove.some(above => fence.startsWith(above))) return null
  const closing = new RegExp(`^[ \\t]*\\${fence[0]}{${fence.length},}[ \\t]*$`)
  const end = findLine(lines, at + 1, line => closing.test(line.text))
  if (end === lines.length) {
    unclosed.set(lines, [...unclosedAbove, fence])
    return null
  }
  const ownIndent = new RegExp(`^[ \\t]{0,${indent.length}}`)
  const text = lines
    .slice(at + 1, end)
    .map(line => line.text.replace(ownIndent, ''))
    .join('\n')
  return {
    blocks: [schema.nodes.codeBlock!.create({ language: languageOf(language) }, text ? schema.text(text) : null)],
    count: end + 1 - at,
  }
}

const readFormula: Reader = (lines, at, schema) => {
  if (!lines[at]!.text.includes('$$')) return null
  const last = findLine(lines, at + 1, line => line.text.includes('$$'))
  const [first, ...others] = lines.slice(at, last + 1).map(({ text }) => text)
  const formula = readFormulaLines([first!.trimStart(), ...others], 0)
  if (!formula) return null
  const { expression, rest, end } = formula
  const { blockKatex, paragraph } = schema.nodes
  const behind = rest ? [paragraph!.create(null, schema.text(rest))] : []
  return { blocks: [blockKatex!.create({ expression }), ...behind], count: end }
}

/** A heading. If "##" stands alone in its line, the text of the next line becomes the heading. */
const readHeading: Reader = (lines, at, { nodes }) => {
  const { text, content } = lines[at]!
  const signs = headingPattern.exec(text)
  if (!signs) return null
  const below = signs[0] === text && isPlainText(lines[at + 1]) ? lines[at + 1] : undefined
  const heading = nodes.heading!.create({ level: signs[1]!.length }, below?.content ?? content.cut(signs[0].length))
  return { blocks: [heading], count: below ? 2 : 1 }
}

function isPlainText(line: Line | undefined): boolean {
  return (
    Boolean(line?.text.trim()) &&
    !isInList(line!) &&
    ![...otherBlocks, ...indentedBlocks].some(pattern => pattern.test(line!.text))
  )
}

const readRule: Reader = (lines, at, { nodes }) =>
  rulePattern.test(lines[at]!.text) ? { blocks: [nodes.horizontalRule!.create()], count: 1 } : null

/** A quote: each of its lines begins with ">". Answers stand between them. Lines with ">>" are a quote within it. */
const readQuote: Reader = (lines, at, schema) => {
  const end = findLine(lines, at, ({ text }) => !quotePattern.test(text) || tooDeepPattern.test(text))
  if (end === at) return null
  const quoted = lines.slice(at, end).map(({ text, content }) => {
    const sign = quotePattern.exec(text)![0].length
    return { text: text.slice(sign), content: content.cut(sign) }
  })
  const blocks: Node[] = []
  for (let line = 0; line < quoted.length;) {
    const within = readQuote(quoted, line, schema)
    blocks.push(...(within?.blocks ?? [schema.nodes.paragraph!.create(null, quoted[line]!.content)]))
    line += within?.count ?? 1
  }
  return { blocks: [schema.nodes.blockquote!.create(null, blocks)], count: end - at }
}

/** A list. All its lines are items, or are indented and belong to the item above. */
const readList: Reader = (lines, at, schema) => {
  const first = readMarker(lines[at]!)
  if (!first) return null
  const end = findLine(lines, at + 1, line => {
    const item = readMarker(line)
    const isOtherList = item && (item.number === null) !== (first.number === null) && item.indent <= first.indent
    // Further out than the first item, it belongs to a text above.
    const isOutside = !item && line.text.search(/\S/) < first.indent
    return isOtherList || isOutside || !isInList(line) || indentedBlocks.some(pattern => pattern.test(line.text))
  })
  return { blocks: [readListLines(lines.slice(at, end), schema)], count: end - at }
}

function isInList(line: Line): boolean {
  return !line.isText && (readMarker(line) !== null || /^\s+\S/.test(line.text))
}

const readTask: Reader = (lines, at, schema) => {
  const task = readTaskLine(lines[at]!, schema)
  return task ? { blocks: [task], count: 1 } : null
}

const readTable: Reader = (lines, at, schema) => {
  const count = countTableLines(lines, at)
  return count ? { blocks: readTableLines(lines.slice(at, at + count), schema), count } : null
}

/** The place of the first such line from here on, or the end. */
function findLine(lines: readonly Line[], from: number, isIt: (line: Line) => boolean): number {
  let at = from
  while (at < lines.length && !isIt(lines[at]!)) at++
  return at
}
