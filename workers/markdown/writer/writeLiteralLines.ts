import type { Node } from '@tiptap/pm/model'
import { htmlEndOf, startsBlock, startsWithLoneTag, type HtmlEnd } from '@/shared/markdown/blockStarts'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import { definitionPattern } from '@/shared/pageHtml/patterns'
import type { ConversionContext } from '../ConversionContext'
import { findHtmlNames } from './htmlInText'
import { markTags } from './markTags'
import { writeMention } from './writeMention'

/**
 * The lines of an HTML block, or a line such as `[p]: Plan.md`. The reader left them as they were, so nothing in them
 * is escaped. None if the block here is something else.
 */
export function writeLiteralLines(parent: Node, start: number, context: ConversionContext): string[] {
  const first = parent.child(start)
  const text = first.textContent
  if (isUnmarked(first) && definitionPattern.test(text)) return [text]
  const isCode = first.firstChild?.marks.some(({ type }) => type.spec.code)
  if (isCode || !text.trimStart().startsWith('<') || isNameInText(text, parent)) return []
  const block = parent.content.content.slice(start, start + countHtmlParagraphs(parent, start))
  if (block.every(isUnmarked)) return block.map(({ textContent }) => textContent)
  return isHtml(text, parent, context) ? block.map(line => writeHtmlLine(line, text, context)) : []
}

/** From which block to which there is no such end. Thousands of lines can wait for the same one. */
const withoutEnd = new WeakMap<Node, Map<HtmlEnd, { from: number; to: number }>>()

/** How many paragraphs from here are a block of HTML. */
function countHtmlParagraphs(parent: Node, start: number): number {
  const end = htmlEndOf(parent.child(start).textContent)
  if (!end) return 0
  const isParagraph = (block: Node | null) => block?.type.name === 'paragraph'
  const known = withoutEnd.get(parent) ?? new Map<HtmlEnd, { from: number; to: number }>()
  withoutEnd.set(parent, known)
  let { from, to } = known.get(end) ?? { from: 0, to: -1 }
  if (start < from || start > to) {
    ;[from, to] = [start, start]
    while (isParagraph(parent.maybeChild(to)) && !end.isEnd(parent.child(to).textContent)) to++
    known.set(end, { from, to })
  }
  const next = end.isPart && isParagraph(parent.maybeChild(to)) ? to + 1 : to
  // The HTML does not end here, so the next block would be read as a part of it.
  return next < parent.childCount && !isParagraph(parent.child(next)) ? 0 : next - start
}

const htmlNamesIn = new WeakMap<Node, ReadonlySet<string>>()

/** Whether a line such as "<commit>" is a name between angle brackets and no HTML: nothing in the page closes it. */
function isNameInText(line: string, parent: Node): boolean {
  if (startsBlock(line) || !startsWithLoneTag(line)) return false
  return !isClosed(line, parent)
}

/** Whether the page also has the end of the element that this line begins. */
function isClosed(line: string, parent: Node): boolean {
  if (!htmlNamesIn.has(parent)) htmlNamesIn.set(parent, findHtmlNames(parent.textContent))
  return htmlNamesIn.get(parent)!.has(/[\w-]+/.exec(line)?.[0].toLowerCase() ?? '')
}

function isUnmarked({ type, childCount, firstChild }: Node): boolean {
  return (
    type.name === 'paragraph' && (!childCount || (childCount === 1 && firstChild!.isText && !firstChild!.marks.length))
  )
}

/** Whether lines with bold text in them are HTML all the same: the file has them so, or the page has a whole element. */
function isHtml(line: string, parent: Node, { spellings }: ConversionContext): boolean {
  const opening = /<[^<>\s]*/.exec(line)![0]
  return spellings ? spellings.hasHtml(opening) : isClosed(line, parent)
}

/** HTML whose content is no text that could be bold. */
const withoutText = /^\s*<(?:script|style|textarea|!|\?)/i

/** Markdown means nothing within HTML, so bold text is written as HTML too, and nothing else changes. */
function writeHtmlLine(line: Node, blockStart: string, context: ConversionContext): string {
  return line.content.content
    .map(node => {
      const text = node.isText ? node.text! : writeMention(node, context)
      return /[<>]/.test(text) || withoutText.test(blockStart) ? text : node.marks.reduceRight(withTag, text)
    })
    .join('')
}

function withTag(text: string, { type, attrs }: Node['marks'][number]): string {
  if (type.name === 'link') return `<a href="${escapeAttribute(String(attrs.href))}">${text}</a>`
  const tag = markTags[type.name]
  return tag ? `<${tag}>${text}</${tag}>` : text
}
