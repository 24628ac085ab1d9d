import type { Mark, Node } from '@tiptap/pm/model'
import { replaceEmptyLinks } from '../links/emptyLinks'
import { escapeAngles, escapeNames, findTagsLeftAlone } from './htmlInText'
import { markTags } from './markTags'
import type { Caution, Writing } from './Writing'
import { writeLink, writeOwnAddress } from './writeLink'
import { writeMention } from './writeMention'

const signs: Record<string, string> = { bold: '**', italic: '*', strike: '~~', highlight: '==' }

/**
 * Writes text with its marks. A mark that goes on over several nodes is written once around all of them, and the
 * longest outermost: `**a *b***`.
 */
export function writeInline(nodes: readonly Node[], writing: Writing, written: readonly Mark[] = []): string {
  let text = ''
  for (let at = 0; at < nodes.length;) {
    const { mark, end } = longestMark(nodes, at, written)
    if (mark) {
      text += writeMarked(nodes.slice(at, end), mark, writing, written)
    } else {
      text += writeLeaf(nodes, at, writing)
    }
    at = end
  }
  return text
}

function writeMarked(nodes: readonly Node[], mark: Mark, writing: Writing, written: readonly Mark[]): string {
  const { name } = mark.type
  if (name === 'code') {
    const code = textOf(nodes)
    // Within a link code with a backtick is HTML: parsers that look for the end of the link do not count the backticks.
    const isSafe = !code.includes('`') || !written.some(({ type }) => type.name === 'link')
    return isSafe ? writeCode(code) : `<code>${writeReferences(code)}</code>`
  }
  if (name === 'kbd') return writeKey(textOf(nodes))
  const inner = writeInline(nodes, writing, [...written, mark])
  if (name !== 'link') return wrap(mark, inner, writing)
  const isText = nodes.length === 1 && nodes[0]!.marks.length === written.length + 1
  return (isText && writeOwnAddress(mark.attrs, textOf(nodes), writing)) || writeLink(mark.attrs, inner, writing)
}

function textOf(nodes: readonly Node[]): string {
  return nodes.map(node => node.text ?? '').join('')
}

function longestMark(
  nodes: readonly Node[],
  start: number,
  written: readonly Mark[],
): { mark: Mark | null; end: number } {
  let longest: { mark: Mark | null; end: number } = { mark: null, end: start + 1 }
  for (const mark of nodes[start]!.marks) {
    if (isAmong(mark, written)) continue
    const isCode = mark.type.name === 'code'
    // Other marks mean nothing between backticks, so code has to be the innermost.
    if (isCode && nodes[start]!.marks.length > written.length + 1) continue
    let end = start + 1
    while (
      end < nodes.length &&
      isAmong(mark, nodes[end]!.marks) &&
      (!isCode || hasSameMarks(nodes[end]!, nodes[start]!))
    )
      end++
    if (!longest.mark || end > longest.end) longest = { mark, end }
  }
  return longest
}

/** The colour of a highlight is not written, so one in several colours is one. */
function isAmong(mark: Mark, marks: readonly Mark[]): boolean {
  return Boolean(mark.type.name === 'highlight' ? mark.type.isInSet(marks) : mark.isInSet(marks))
}

function hasSameMarks(one: Node, other: Node): boolean {
  return one.marks.length === other.marks.length
}

function wrap(mark: Mark, inner: string, writing: Writing): string {
  const { name } = mark.type
  if (name === 'diff') return `<span class="diff--${mark.attrs.diffType}">${inner}</span>`
  const sign = writing.caution.tags ? undefined : signs[name]
  if (sign) return hug(inner, sign)
  return markTags[name] ? `<${markTags[name]}>${inner}</${markTags[name]}>` : inner
}

/** `**a** ` and not `**a **`, which is not bold: the signs must touch the text. Nobody sees whether a blank is bold. */
function hug(text: string, sign: string): string {
  const core = text.trim()
  return core ? text.replace(core, () => sign + core + sign) : text
}

/** Code with backticks in it needs more of them around it. */
function writeCode(code: string): string {
  const longestRun = Math.max(0, ...[...code.matchAll(/`+/g)].map(([run]) => run.length))
  const fence = '`'.repeat(longestRun + 1)
  const needsSpace = /^`|`$/.test(code) || (/^ .* $/.test(code) && code.trim() !== '')
  return needsSpace ? `${fence} ${code} ${fence}` : fence + code + fence
}

function writeKey(key: string): string {
  return `<kbd>${writeReferences(key)}</kbd>`
}

/** Writes the signs of markdown as HTML can, "*" as "&#42;". A backslash would be shown. */
function writeReferences(text: string): string {
  return breakAddresses(text.replace(/[&<>`*_~=$|![\]\\]/g, sign => `&#${sign.charCodeAt(0)};`))
}

function writeLeaf(nodes: readonly Node[], at: number, writing: Writing): string {
  const node = nodes[at]!
  if (!node.isText) return writeMention(node, writing.context)
  const { caution, htmlNames } = writing
  const text = escapeEmptyLinks(keepEscapedLinks(escapeSigns(node.text!, caution, htmlNames), writing), writing)
  if (!caution.signs) return text
  // "!" before a link would show what it leads to: `![[Plan]]`.
  const ended = nodes[at + 1] ? text.replace(/!$/, '\\!') : text
  // `$x$5` is no formula, so that texts with prices are none.
  return nodes[at - 1]?.type.name === 'inlineKatex' ? ended.replace(/^\d/, digit => `&#${digit.charCodeAt(0)};`) : ended
}

/**
 * The text `[[Plan]]` is mostly a link to a page that is not there yet. Where the file has it escaped, `\[\[Plan\]\]`,
 * it stays so.
 */
function keepEscapedLinks(text: string, { context: { spellings } }: Writing): string {
  if (!spellings || !text.includes('[[')) return text
  return text.replace(/\[\[[^[\]\n]+\]\]/g, link => (spellings.isEscaped(link) ? link.replace(/[[\]]/g, '\\$&') : link))
}

/**
 * Escapes `[](Plan.md)`, which a page holds as text. Other programs take it for a link without a text and show nothing.
 * Where the file had such a link, it stays one.
 */
function escapeEmptyLinks(text: string, { context: { spellings } }: Writing): string {
  return replaceEmptyLinks(text, link => (spellings?.isEmptyLink(link) ? link : link.replace('[', '\\[')))
}

/** Parts of a text that are not escaped: addresses, links that lead nowhere yet, images in list items, and HTML. */
const asWritten =
  /(?:https?:\/\/|www\.)[^\s<]*|!?\[\[[^[\]\n]+\]\]|\[?!\[(?:[^[\]\n]|\[[^[\]\n]*\])*\](?:\([^()\n]*\)|\[[^[\]\n]*\])(?:\](?:\([^()\n]*\)|\[[^[\]\n]*\]))?|<\/?[A-Za-z][^<>\n]*>/g

function escapeSigns(text: string, { signs, angles }: Caution, htmlNames: ReadonlySet<string>): string {
  if (!angles)
    return escapeNames(signs ? escapeAround(text, text.matchAll(asWritten), escapePunctuation) : text, htmlNames)
  const escape = (part: string) => breakAddresses(escapeAngles(escapePunctuation(part), htmlNames))
  return escapeAround(text, findTagsLeftAlone(text, htmlNames), escape)
}

/** Keeps an address from becoming a link, of which the text behind it would be a part: `https://a.org**b**`. */
function breakAddresses(text: string): string {
  return text
    .replaceAll('://', '&#58;//')
    .replaceAll('www.', 'www&#46;')
    .replace(/(\w)@(?=\w)/g, '$1&#64;')
}

/** In an address a backslash would become a part of it, and links or HTML may mean something to other programs. */
function escapeAround(text: string, keptParts: Iterable<RegExpExecArray>, escape: (part: string) => string): string {
  let escaped = ''
  let end = 0
  for (const { 0: kept, index } of keptParts) {
    escaped += escape(text.slice(end, index)) + kept
    end = index + kept.length
  }
  return escaped + escape(text.slice(end))
}

function escapePunctuation(text: string): string {
  return text.replace(/[\\`*_~[\]$#|]|=(?==)|&(?=[#\w]+;)|!(?=\[)/g, '\\$&').replace(/\b(start|end|rrule):/g, '$1\\:')
}
