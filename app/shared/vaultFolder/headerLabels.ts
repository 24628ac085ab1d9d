import { labelSlug } from '../labels'
import { extractLabels } from '../pageHtml/patterns/labels'
import type { Document } from '../records'
import { linesByKey, replaceKeys } from './headerLines'

type Header = Document['yamlHeader']

interface Entry {
  label: string
  /** Of its name in the lines. */
  from: number
  to: number
}

/** Each label of a page once: those of its text, and those of the header of its file. */
export function labelsOf({ content, yamlHeader }: Pick<Partial<Document>, 'content' | 'yamlHeader'>): string[] {
  const inText = content?.includes('#') ? extractLabels(content) : []
  return yamlHeader ? [...new Set([...inText, ...readHeaderLabels(yamlHeader)])] : inText
}

/** The labels that other programs keep in the front matter, under "tags" or "labels", as they would stand in the text. */
export function readHeaderLabels(header: Header): string[] {
  const { entries } = findLabelLines(header)
  return [...new Set(entries.map(({ label }) => label))]
}

/** The header with another name for a label, or without it. Nothing else in it changes. */
export function renameHeaderLabel(header: Header, label: string, newLabel: string | null): Header {
  const { key, lines, entries } = findLabelLines(header)
  const found = entries.filter(entry => entry.label === label)
  if (typeof header !== 'string' || found.length === 0) return header
  const isGone = !newLabel || entries.some(entry => entry.label === newLabel)
  if (isGone && found.length === entries.length) return replaceKeys(header, new Map([[key, null]]))

  let renamed = lines
  for (const { from, to } of found.toReversed()) {
    const [before, after] = [renamed.slice(0, from), renamed.slice(to)]
    renamed = isGone ? withoutEntry(before, after) : before + newLabel.replace('#', '') + after
  }
  return replaceKeys(header, new Map([[key, renamed]]))
}

function findLabelLines(header: Header): { key: string; lines: string; entries: Entry[] } {
  // Records of older versions hold values. JSON is YAML too.
  const byKey = typeof header === 'string' ? linesByKey(header) : new Map(Object.entries(header ?? {}).map(toJsonLine))
  const found = ['tags', 'labels'].map(key => {
    const lines = byKey.get(key) ?? ''
    return { key, lines, entries: findEntries(lines) }
  })
  return found.find(({ entries }) => entries.length > 0) ?? found[0]!
}

function toJsonLine([key, value]: [string, unknown]): [string, string] {
  return [key, `${key}: ${JSON.stringify(value) ?? ''}\n`]
}

/** Comments too, so that their words are not taken for entries. */
const entryPattern = /(?<=[\s,[])(?:#[^\n]*|"([^"\n]*)"|'([^'\n]*)'|[^\s,[\]"'#{}-][^,[\]\n#]*)/g

function findEntries(lines: string): Entry[] {
  return [...lines.matchAll(entryPattern)].flatMap(match => {
    const [written, doubleQuoted, singleQuoted] = match
    if (written.startsWith('#')) return []
    const quoted = doubleQuoted ?? singleQuoted
    const name = (quoted ?? written).trimEnd()
    const from = match.index + (quoted === undefined ? 0 : 1)
    const slug = labelSlug(name.replace('#', ''))
    return slug && name !== 'null' ? [{ label: `#${slug}`, from, to: from + name.length }] : []
  })
}

/** Of a list in lines its line goes, of one in brackets also a comma. */
function withoutEntry(before: string, after: string): string {
  const start = before.replace(/["']$/, '')
  const end = after.replace(/^["']/, '')
  if (/\n[^\S\n]*-\s+$/.test(start)) return start.slice(0, start.lastIndexOf('\n') + 1) + end.replace(/^[^\n]*\n/, '')
  return /^\s*,/.test(end) ? start + end.replace(/^\s*,\s*/, '') : start.replace(/(?<!\s)\s*,\s*$/, '') + end
}
