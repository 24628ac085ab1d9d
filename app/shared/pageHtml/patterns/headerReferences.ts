import { splitHeader } from '../../vaultFolder/headerLines'
import { decodePath } from './pictures'
import { changeWrittenReferences, type ChangeTarget } from './writtenReferences'

/** Their values are texts, even when they read like the name of a file. */
const textKeys = new Set(['title', 'alias', 'aliases', 'name', 'description', 'tags'])
/** A key or a value: `[a.png, "b.png"]`, `{ src: a.png, alt: bay }`. */
const flowItem = /"(?:[^"\\]|\\.)*"|'(?:[^']|'')*'|[^\s:,[\]{}'"][^:,[\]{}]*/g
const fileName = /^[^:*?"<>|]*\.[a-z][a-z\d]{1,7}$/i

/**
 * The lines of a front matter in which links and files name what `change` answers for them: `up: "[[Plan]]"`,
 * `cover: img/bay.png`.
 */
export function changeHeaderReferences(header: string, change: ChangeTarget): string {
  if (!/\[\[|\./.test(header)) return header
  return splitHeader(header)
    .map(({ key, lines }) => {
      const isText = key === null || textKeys.has(key.toLowerCase())
      return isText ? lines : lines.replace(/[^\n]+/g, line => changeLine(line, change))
    })
    .join('')
}

function changeLine(line: string, change: ChangeTarget): string {
  const [start] = /^\s*(?:- +)*(?:(?:"[^"]*"|'[^']*'|[^\s:'"[{#][^:]*):\s+)?/.exec(line)!
  const value = line.slice(start.length)
  const isFlow = /^(?:\{|\[(?!\[))/.test(value)
  return start + (isFlow ? value.replace(flowItem, item => changeValue(item, change)) : changeValue(value, change))
}

/** A value with its quotes, and with the blanks or the comment behind it. */
function changeValue(value: string, change: ChangeTarget): string {
  const [written, quote = ''] = /^(["']).*\1/.exec(value) ?? [value.split(' #', 1)[0]!.trimEnd()]
  const text = quote ? unquote(written) : written
  const changed = fileName.test(text) ? changePath(text, change) : changeWrittenReferences(text, change, 'header')
  return changed === text ? value : quoted(changed, quote) + value.slice(written.length)
}

/** Most write the path as it is, `img/bay #1.png`, and some as an address, `img/bay%20%231.png`. */
function changePath(path: string, change: ChangeTarget): string {
  const isAddress = path.includes('%')
  const target = isAddress ? path : path.replaceAll('#', '%23')
  const address = change({ by: 'address', target, isPicture: false, place: 'header' }) || target
  return isAddress ? address : decodePath(address)
}

function unquote(written: string): string {
  const text = written.slice(1, -1)
  return written.startsWith("'") ? text.replaceAll("''", "'") : text.replace(/\\(["\\/])/g, '$1')
}

function quoted(text: string, quote: string): string {
  if (quote === "'") return `'${text.replaceAll("'", "''")}'`
  const needsQuotes = quote || (!text.startsWith('[[') && /^[^\p{L}\d./]|: | #/u.test(text))
  return needsQuotes ? `"${text.replace(/["\\]/g, '\\$&')}"` : text
}
