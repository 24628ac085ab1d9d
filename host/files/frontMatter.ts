import { dump, load } from 'js-yaml'
import { isRecord } from '@/shared/isRecord'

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
  const metadata = parseYaml(header)
  if (!metadata || isEmptyUnlessWritten(metadata, header)) return whole
  return { metadata, header, content: text.slice(end.index + end[0].length) }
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

/** Characters. A few lines of aliases can stand for gigabytes. */
const ROOM_FOR_ALIASES = 100_000

/** With every alias written out; one that holds itself is endless. */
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

/** The empty text for an empty mapping. A mapping that cannot be written fails: the file must not lose it. */
export function serializeToYaml(mapping: Mapping): string {
  const yaml = Object.keys(mapping).length ? writeYaml(mapping) : ''
  return yaml && `---\n${yaml}---`
}

export function writeYaml(mapping: Mapping): string {
  return dump(mapping, { lineWidth: -1, noRefs: true })
}

/** Front matter and body as a file. Give the header's lines where they exist already. */
export function serializeEntity(mapping: Mapping, content: string, header = ''): string {
  const block = header ? `---\n${header}---` : serializeToYaml(mapping)
  if (block) return content ? `${block}\n${content}` : block
  // A body that begins with a line between two rules would be read as front matter.
  return parseFileContent(content).metadata ? `---\n${emptyMapping}\n---\n${content}` : content
}

const emptyMapping = '{}'

function isEmptyUnlessWritten(metadata: Mapping, header: string): boolean {
  return Object.keys(metadata).length === 0 && header.trim() !== emptyMapping
}
