import { dump, load } from 'js-yaml'
import { isRecord } from '@/shared/isRecord'
import { splitHeader } from '@/shared/vaultFolder'

export type Mapping = Record<string, unknown>

export interface ParsedFile {
  /** Null when the file has none. */
  metadata: Mapping | null
  /** The lines between the two "---", as they stand in the file. */
  header: string
  content: string
}

const opening = /^\uFEFF?---[ \t]*\r?\n/
const closing = /^---[ \t]*(?:\r?\n|$)/gm

/** The front matter stands between a first line "---" and the next such line. */
export function parseFileContent(text: string): ParsedFile {
  const whole: ParsedFile = { metadata: null, header: '', content: text }
  const start = opening.exec(text)?.[0].length
  if (start === undefined) return whole

  closing.lastIndex = start
  const end = closing.exec(text)
  if (!end) return whole

  const header = text.slice(start, end.index)
  const metadata = readHeader(header)
  return metadata ? { metadata, header, content: text.slice(end.index + end[0].length) } : whole
}

/**
 * The values of a front matter, or null for lines that are none, such as text between two rules. With a mistake in one
 * line, or a placeholder such as "{{date}}", the other keys are still read.
 */
export function readHeader(header: string): Mapping | null {
  const values = parseYaml(header)
  if (values) return Object.keys(values).length > 0 || emptyMappingLine.test(header) ? values : null
  return header.length <= LONGEST_WITH_MISTAKES && looksLikeHeader(header) ? readByKey(header) : null
}

/** Characters. To read thousands of keys one by one takes seconds, in which no file is written. */
const LONGEST_WITH_MISTAKES = 50_000

/** Lines that begin with a key, without a paragraph below a blank line: that is how text between two rules looks. */
function looksLikeHeader(header: string): boolean {
  const parts = splitHeader(header)
  const first = parts.find(({ lines }) => /(?:^|\n)[^\S\n]*[^\s#]/.test(lines))
  return first !== undefined && first.key !== null && !parts.some(({ lines }) => /\n[^\S\n]*\n[^\s#\-]/.test(lines))
}

function readByKey(header: string): Mapping {
  const values = splitHeader(header).map(({ key, lines }) => (key === null ? null : parseYaml(lines)))
  return Object.fromEntries(values.flatMap(value => Object.entries(value ?? {})))
}

/** Null for everything that is no mapping, and for what cannot be read. */
export function parseYaml(text: string): Mapping | null {
  try {
    const loaded = load(text, { json: true, maxAliases: 20 })
    if (sizeOf(loaded, new Map()) > text.length * 2 + ROOM_FOR_ALIASES) return null
    const value: unknown = JSON.parse(JSON.stringify(loaded))
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

/** Characters. Aliases that repeat each other let a few lines stand for gigabytes. */
const ROOM_FOR_ALIASES = 100_000

/** The size with every alias written out. Infinite for an alias that holds itself. */
function sizeOf(value: unknown, sizes: Map<object, number>): number {
  if (typeof value !== 'object' || value === null) return typeof value === 'string' ? value.length + 1 : 1
  const known = sizes.get(value)
  if (known !== undefined) return known
  sizes.set(value, Infinity)
  const parts: unknown[] = Array.isArray(value) ? value : Object.entries(value).flat()
  const size = parts.reduce((sum: number, part) => sum + sizeOf(part, sizes), 1)
  sizes.set(value, size)
  return size
}

/** Throws for a mapping that cannot be written, so that the file keeps what it has. */
export function writeYaml(mapping: Mapping): string {
  return Object.keys(mapping).length > 0 ? dump(mapping, { lineWidth: -1, noRefs: true }) : ''
}

/** Front matter, as its lines, and body as a file. */
export function serializeEntity(header: string, content: string): string {
  if (header.trim()) {
    const lines = header.endsWith('\n') ? header : `${header}\n`
    // Without any key, lines with "#" would be read as headings of the text.
    const block = `---\n${lines}${readHeader(lines) ? '' : `${emptyMapping}\n`}---\n`
    return block + content
  }
  // A body that begins with a line between two rules would be read as front matter.
  return parseFileContent(content).metadata ? `---\n${emptyMapping}\n---\n${content}` : content
}

const emptyMapping = '{}'
const emptyMappingLine = /^\{\}\s*$/m
