import { definitionPattern, formulaStart } from '../pageHtml/patterns'

/** The signs by which a line of markdown is more than text. Reader and writer go by the same. */

/** Below these blocks a file has an empty line. Without it "b" would belong to the list in "- a\nb". */
export const setApart = new Set(['bulletList', 'orderedList', 'blockquote', 'table', 'horizontalRule'])

/** Other kinds of white space, such as a no-break space, are text. */
export function isBlank(line: string): boolean {
  return /^[ \t]*$/.test(line)
}

// A line can hold the separators of other programs, such as U+2028, which "." leaves out without the "s".
export const headingPattern = /^ {0,3}(#{1,6})(?:[ \t]+(?![ \t])(.*))?$/s
export const rulePattern = /^ {0,3}(?:(?:-[ \t]*){3,}|(?:\*[ \t]*){3,}|(?:_[ \t]*){3,})$/
export const quotePattern = /^ {0,3}> ?/
export const fencePattern = /^([ \t]*)(`{3,}(?=[^`]*$)|~{3,}(?!~))(.*)$/s
/** Code ends with a fence of the same signs that is as long as the opening one, or longer. */
export function closingFenceOf(opening: string): RegExp {
  const fence = fencePattern.exec(opening)![2]!
  return new RegExp(`^[ \\t]*\\${fence[0]}{${fence.length},}[ \\t]*$`)
}

export const listItemPattern = /^([ \t]*)([-*+]|\d{1,9}[.)])(?:([ \t]+)(?![ \t])(.*))?$/s
export const indentedPattern = /^(?: {4}| {0,3}\t)/
/** The line below a table's header. */
export const delimiterRowPattern = /^(?=.*\|)[ \t]*(?:\|[ \t]*)?:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*(?:\|[ \t]*)?$/

const htmlBlockNames =
  'address|article|aside|base|basefont|blockquote|body|caption|center|col|colgroup|dd|details|dialog|dir|div|dl|dt|' +
  'fieldset|figcaption|figure|footer|form|frame|frameset|h[1-6]|head|header|hr|html|iframe|legend|li|link|main|menu|' +
  'menuitem|nav|noframes|ol|optgroup|option|p|param|search|section|summary|table|tbody|td|tfoot|th|thead|title|tr|track|ul'
const untilEmptyLine = new RegExp(`^ {0,3}</?(?:${htmlBlockNames})(?:[ \\t>]|/>|$)`, 'i')

/** Blocks of HTML that may hold empty lines, with what ends them. */
const untilClosed: [start: RegExp, end: RegExp][] = [
  [/^ {0,3}<(?:script|pre|style|textarea)(?:[ \t>]|$)/i, /<\/(?:script|pre|style|textarea)>/i],
  [/^ {0,3}<!--/, /-->/],
  [/^ {0,3}<\?/, /\?>/],
  [/^ {0,3}<!\[CDATA\[/, /\]\]>/],
  [/^ {0,3}<![A-Za-z]/, />/],
]

/** A tag that is written as HTML wants it. Anything else between "<" and ">" is text. */
export const htmlTag =
  /<\/?([A-Za-z][A-Za-z0-9-]*)(?:\s+[A-Za-z_:][\w.:-]*(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'=<>`]+))?)*\s*\/?>/

/** A single tag on its line; it opens such a block only where no text goes before it. */
const loneTag = new RegExp(`^ {0,3}${htmlTag.source}[ \\t]*$`)

export function startsWithLoneTag(line: string): boolean {
  return line.includes('<') && loneTag.test(line)
}

/** What ends a block of HTML. The line that closes it belongs to it; an empty one does not. */
export interface HtmlEnd {
  isEnd: (line: string) => boolean
  isPart: boolean
}

const closings = untilClosed.map(([, end]): HtmlEnd => ({ isEnd: line => end.test(line), isPart: true }))
const emptyLine: HtmlEnd = { isEnd: isBlank, isPart: false }

/** Null when the line opens no block of HTML, in which markdown means nothing. */
export function htmlEndOf(line: string): HtmlEnd | null {
  if (!line.includes('<')) return null
  const closing = closings[untilClosed.findIndex(([opening]) => opening.test(line))]
  return closing ?? (untilEmptyLine.test(line) || loneTag.test(line) ? emptyLine : null)
}

/** How many lines from here are such a block. */
export function countHtmlLines(lines: readonly string[], start: number): number {
  const end = htmlEndOf(lines[start]!)
  if (!end) return 0
  for (let at = start; at < lines.length; at++) if (end.isEnd(lines[at]!)) return at - start + (end.isPart ? 1 : 0)
  return lines.length - start
}

/** The width of white space at the beginning of a line. A tab goes to the next multiple of four. */
export function columnsOf(space: string): number {
  let columns = 0
  for (const character of space) columns += character === '\t' ? 4 - (columns % 4) : 1
  return columns
}

/** Takes that many columns of white space from a line, if it has them. */
export function outdent(line: string, columns: number): string {
  let at = 0
  for (let column = 0; column < columns && (line[at] === ' ' || line[at] === '\t'); at++) {
    column += line[at] === '\t' ? 4 - (column % 4) : 1
  }
  return line.slice(at)
}

/**
 * Whether other programs would take the first line of a list for a part of the text above it. They do so with "2. b",
 * and with "-" alone. The file has an empty line between them, for which the page has no paragraph.
 */
export function needsGapBelowText(line: string): boolean {
  const [, , marker = '', , text = ''] = listItemPattern.exec(line) ?? []
  return marker !== '' && (!text.trim() || (/\d/.test(marker) && parseInt(marker, 10) !== 1))
}

/** Whether a line is taken for something else than the text of a paragraph. */
export function startsBlock(line: string): boolean {
  const sign = /^[ \t]*(.?)/.exec(line)![1]!
  if (!'#>-*+_`~$|:<['.includes(sign) && !/\d/.test(sign) && !indentedPattern.test(line)) return false
  return (
    headingPattern.test(line) ||
    rulePattern.test(line) ||
    quotePattern.test(line) ||
    fencePattern.test(line) ||
    listItemPattern.test(line) ||
    formulaStart.test(line) ||
    indentedPattern.test(line) ||
    delimiterRowPattern.test(line) ||
    definitionPattern.test(line) ||
    untilEmptyLine.test(line) ||
    untilClosed.some(([opening]) => opening.test(line))
  )
}

/** "# a" becomes "\# a", and "1. a" becomes "1\. a". */
export function escapeBlockStart(line: string): string {
  return line.replace(/^([ \t]*\d*)(?=_|[^\\\w\s])/, '$1\\')
}
