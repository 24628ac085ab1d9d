import type { Mark, Node } from '@tiptap/pm/model'
import { escapeAngles, escapeNames } from './htmlInText'
import type { Caution, Writing } from './Writing'
import { writeLink } from './writeLink'
import { writeMention } from './writeMention'

const signs: Record<string, string> = { bold: '**', italic: '*', strike: '~~', highlight: '==' }
const tags: Record<string, string> = {
  bold: 'strong',
  italic: 'em',
  strike: 's',
  highlight: 'mark',
  underline: 'u',
  subscript: 'sub',
  superscript: 'sup',
  kbd: 'kbd',
}

/**
 * The text of a line. Marks that go on over several pieces are written once around all of them, the longest outermost.
 */
export function writeInline(nodes: readonly Node[], writing: Writing, written: readonly Mark[] = []): string {
  let text = ''
  for (let at = 0; at < nodes.length;) {
    const { mark, end } = longestMark(nodes, at, written)
    if (mark) {
      const inner = nodes.slice(at, end)
      text +=
        mark.type.name === 'code'
          ? writeCode(inner)
          : wrap(mark, writeInline(inner, writing, [...written, mark]), writing)
    } else {
      text += writeLeaf(nodes[at]!, nodes[at - 1], writing)
    }
    at = end
  }
  return text
}

function longestMark(
  nodes: readonly Node[],
  start: number,
  written: readonly Mark[],
): { mark: Mark | null; end: number } {
  let longest: { mark: Mark | null; end: number } = { mark: null, end: start + 1 }
  for (const mark of nodes[start]!.marks) {
    if (written.includes(mark)) continue
    const isCode = mark.type.name === 'code'
    // What stands between backticks is not read any further, so code comes innermost.
    if (isCode && nodes[start]!.marks.length > written.length + 1) continue
    let end = start + 1
    while (
      end < nodes.length &&
      mark.isInSet(nodes[end]!.marks) &&
      (!isCode || hasSameMarks(nodes[end]!, nodes[start]!))
    )
      end++
    if (!longest.mark || end > longest.end) longest = { mark, end }
  }
  return longest
}

function hasSameMarks(one: Node, other: Node): boolean {
  return one.marks.length === other.marks.length
}

function wrap(mark: Mark, inner: string, writing: Writing): string {
  const { name } = mark.type
  if (name === 'link') return writeLink(mark.attrs, inner, writing)
  if (name === 'diff') return `<span class="diff--${mark.attrs.diffType}">${inner}</span>`
  const sign = writing.caution.tags ? undefined : signs[name]
  if (sign) return hug(inner, sign)
  return tags[name] ? `<${tags[name]}>${inner}</${tags[name]}>` : inner
}

/** The signs must touch the text; nobody sees whether a blank beside it is bold. */
function hug(text: string, sign: string): string {
  const core = text.trim()
  return core ? text.replace(core, () => sign + core + sign) : text
}

/** Backticks in the code call for more of them around it. */
function writeCode(nodes: readonly Node[]): string {
  const code = nodes.map(node => node.text ?? '').join('')
  const longestRun = Math.max(0, ...[...code.matchAll(/`+/g)].map(([run]) => run.length))
  const fence = '`'.repeat(longestRun + 1)
  const needsSpace = /^`|`$/.test(code) || (/^ .* $/.test(code) && code.trim() !== '')
  return needsSpace ? `${fence} ${code} ${fence}` : fence + code + fence
}

function writeLeaf(node: Node, previous: Node | undefined, writing: Writing): string {
  if (!node.isText) return writeMention(node, writing.context)
  const { caution, htmlNames } = writing
  const text = escapeSigns(node.text!, caution, htmlNames)
  if (!caution.signs) return text
  // A digit behind a formula would make its sign that of a price.
  return previous?.type.name === 'inlineKatex' ? text.replace(/^\d/, digit => `&#${digit.charCodeAt(0)};`) : text
}

function escapeSigns(text: string, { signs, angles }: Caution, htmlNames: ReadonlySet<string>): string {
  const escaped = signs ? text.replace(/[\\`*_~[\]$#|]|=(?==)|&(?=[#\w]+;)/g, '\\$&') : text
  return angles ? escapeAngles(escaped, htmlNames) : escapeNames(escaped, htmlNames)
}
