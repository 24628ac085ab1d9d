import { isDeepStrictEqual } from 'node:util'
import { parseYaml, writeYaml, type Mapping } from './frontMatter'

/**
 * The lines of a front matter, changed so that they say what `mapping` holds. A key whose value stays keeps its very
 * lines: comments, quotes, "1.10" and long numbers would not survive being read and written again.
 */
export function editHeader(header: string, mapping: Mapping): string {
  const missing = new Map(Object.entries(mapping))
  let edited = ''
  for (const lines of splitByKey(header)) {
    const [key, value] = Object.entries(parseYaml(lines) ?? {})[0] ?? []
    if (key === undefined) {
      // A reference says nothing without the line that it refers to.
      if (!isComment(lines)) return writeYaml(mapping)
      edited += lines
      continue
    }
    if (missing.has(key)) edited += isDeepStrictEqual(value, missing.get(key)) ? lines : writeKey(key, missing.get(key))
    missing.delete(key)
  }
  for (const [key, value] of missing) edited += writeKey(key, value)

  return isDeepStrictEqual(parseYaml(edited) ?? {}, plain(mapping)) ? edited : writeYaml(mapping)
}

/** Every key begins a line; what belongs to it is indented, or is a list, a comment or a closing bracket. */
function splitByKey(header: string): string[] {
  const parts: string[] = []
  for (const line of header.match(/[^\n]*\n|[^\n]+$/g) ?? []) {
    const belongsToTheLast = parts.length > 0 && /^[\s#\-\]}]/.test(line)
    if (belongsToTheLast) parts[parts.length - 1] += line
    else parts.push(line)
  }
  return parts
}

function isComment(lines: string): boolean {
  return !/^\s*[^\s#]/m.test(lines)
}

function writeKey(key: string, value: unknown): string {
  return writeYaml({ [key]: value })
}

function plain(mapping: Mapping): unknown {
  return JSON.parse(JSON.stringify(mapping))
}
