import { isDeepStrictEqual } from 'node:util'
import { joinHeaders, linesByKey, replaceKeys } from '@/shared/vaultFolder'
import { parseYaml, readHeader, writeYaml, type Mapping } from './frontMatter'

/**
 * Changes the lines of a front matter so that they say what `mapping` holds. Keys whose value stays keep their lines as
 * they are. Written anew, they would lose comments and quotes, and "version: 1.10" would become 1.1.
 */
export function editHeader(header: string, mapping: Mapping): string {
  const values = readHeader(header) ?? {}
  const lines = linesByKey(header)
  const changes = new Map<string, string | null>()
  for (const key of Object.keys({ ...values, ...mapping })) {
    const isKept = Object.hasOwn(mapping, key)
    if (isKept && Object.hasOwn(values, key) && isDeepStrictEqual(values[key], plain(mapping[key]))) continue
    changes.set(key, isKept ? inStyleOf(writeYaml({ [key]: mapping[key] }), lines.get(key)) : null)
  }
  return changes.size > 0 ? unlessBroken(header, replaceKeys(header, changes), mapping) : header
}

/**
 * Joins two changes of a front matter: the file's present one (`theirs`), with what changed between `before` and
 * `after`.
 */
export function followHeader(before: string, after: string, theirs: string): string {
  if (before === after) return theirs
  const wanted = new Map(Object.entries(readHeader(theirs) ?? {}))
  const [former, ours] = [readHeader(before) ?? {}, readHeader(after) ?? {}]
  for (const key of Object.keys({ ...former, ...ours })) {
    if (isDeepStrictEqual(former[key], ours[key])) continue
    if (Object.hasOwn(ours, key)) wanted.set(key, ours[key])
    else wanted.delete(key)
  }
  return unlessBroken(theirs, joinHeaders(before, after, theirs), Object.fromEntries(wanted))
}

/**
 * Answers the edited lines if they read as wanted, and else writes the whole front matter anew. That happens where one
 * line holds all keys, or where a value refers to a line that has changed. Lines that could not be read before are
 * never written anew, since nobody knows what they say.
 */
function unlessBroken(header: string, edited: string, wanted: Mapping): string {
  const couldBeRead = header.trim() === '' || parseYaml(header) !== null
  return !couldBeRead || isDeepStrictEqual(parseYaml(edited) ?? {}, plain(wanted)) ? edited : writeYaml(wanted)
}

/**
 * Keeps a comment behind the value, and writes a day without quotes if it had none: some programs would take it for
 * text.
 */
function inStyleOf(written: string, former = ''): string {
  const [, remark] = /^[^'"#\n]*[^\s'"#](\s+#.*)\n$/.exec(former) ?? []
  const line = /: \d{4}-\d\d-\d\d\s/.test(former) ? written.replace(/'(\d{4}-\d\d-\d\d)'/, '$1') : written
  return remark && line.indexOf('\n') === line.length - 1 ? `${line.trimEnd()}${remark}\n` : line
}

function plain(value: unknown): unknown {
  return value === undefined ? undefined : JSON.parse(JSON.stringify(value))
}
