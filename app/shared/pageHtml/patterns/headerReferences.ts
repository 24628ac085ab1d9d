import { splitHeader } from '../../vaultFolder/headerLines'
import { changeWrittenReferences, type ChangeTarget } from './writtenReferences'

/** Their values are texts, even when they read like the name of a file. */
const textKeys = new Set(['title', 'alias', 'aliases', 'name', 'description', 'tags'])
const flowItem = /"(?:[^"\\]|\\.)*"|'(?:[^']|'')*'|[^\s,[\]'"][^,[\]]*/g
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
  const [start] = /^\s*(?:- +)*(?:[^\s:'"[{#][^:]*:\s+)?/.exec(line)!
  const value = line.slice(start.length)
  const isFlow = value.startsWith('[') && !value.startsWith('[[')
  return start + (isFlow ? value.replace(flowItem, item => changeValue(item, change)) : changeValue(value, change))
}

/** A value with its quotes, and with the blanks or the comment behind it. */
function changeValue(value: string, change: ChangeTarget): string {
  const [written, quote = ''] = /^(["']).*\1/.exec(value) ?? [value.split(' #', 1)[0]!.trimEnd()]
  const text = quote ? unquote(written) : written
  const address = fileName.test(text) && change({ by: 'address', target: text, isPicture: false, place: 'header' })
  const changed = address || changeWrittenReferences(text, change, 'header')
  return changed === text ? value : quoted(changed, quote) + value.slice(written.length)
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
