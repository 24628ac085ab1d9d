import { isDeepStrictEqual } from 'node:util'
import { joinHeaders, linesByKey, replaceKeys } from '@/shared/vaultFolder'
import { parseYaml, readHeader, writeYaml, type Mapping } from './frontMatter'

/**
 * The lines of a front matter, changed so that they say what `mapping` holds. A key whose value stays keeps its very
 * lines: comments, quotes, "1.10" and long numbers would not survive being read and written again.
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

/** The front matter of a file that others may have changed, with what has become of `before` in our record since then. */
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
 * Some headers are no list of keys: they stand in one line, or a value refers to a line that has changed. Of one that could
 * not be read before, nothing is written anew.
 */
function unlessBroken(header: string, edited: string, wanted: Mapping): string {
  const couldBeRead = header.trim() === '' || parseYaml(header) !== null
  return !couldBeRead || isDeepStrictEqual(parseYaml(edited) ?? {}, plain(wanted)) ? edited : writeYaml(wanted)
}

/** A comment behind the value stays there, and a day without quotes has none again: some programs would take it for text. */
function inStyleOf(written: string, former = ''): string {
  const [, remark] = /^[^'"#\n]*[^\s'"#](\s+#.*)\n$/.exec(former) ?? []
  const line = /: \d{4}-\d\d-\d\d\s/.test(former) ? written.replace(/'(\d{4}-\d\d-\d\d)'/, '$1') : written
  return remark && line.indexOf('\n') === line.length - 1 ? `${line.trimEnd()}${remark}\n` : line
}

function plain(value: unknown): unknown {
  return value === undefined ? undefined : JSON.parse(JSON.stringify(value))
}
