/**
 * The lines of a front matter by their keys. Read as values and written again, "1.10" would become 1.1, and comments, quotes
 * and long numbers would be gone; so a header travels as its text, and only the lines of a changed key are replaced.
 */
export interface HeaderPart {
  /** Null for comments and blank lines between two keys, and for what stands before the first. */
  key: string | null
  lines: string
}

/** Every key begins a line. What belongs to it is indented, or is a list, a comment within or a closing bracket. */
export function splitHeader(header: string): HeaderPart[] {
  const parts: HeaderPart[] = []
  let between = ''
  const endBetween = () => {
    if (between) parts.push({ key: null, lines: between })
    between = ''
  }
  for (const line of header.match(/[^\n]+\n?|\n/g) ?? []) {
    const key = keyOf(line)
    const last = parts.at(-1)
    if (key !== null) {
      endBetween()
      parts.push({ key, lines: line })
    } else if (!last || line.startsWith('#') || !line.trim()) {
      between += line
    } else {
      last.lines += between + line
      between = ''
    }
  }
  endBetween()
  return parts
}

function keyOf(line: string): string | null {
  const [quoted, , name] = /^(["'])(.*?)\1(?=\s*:)/.exec(line) ?? []
  if (quoted) return name ?? null
  const end = /^[^\s#"'\-[\]{}>|*&!%@`,?:]/.test(line) ? line.search(/:(?=\s|$)/) : -1
  return end < 0 ? null : line.slice(0, end).trimEnd()
}

/** The header with other lines for some keys; a key of null goes, and a new one comes last. */
export function replaceKeys(header: string, changes: ReadonlyMap<string, string | null>): string {
  const missing = new Map(changes)
  let replaced = ''
  for (const { key, lines } of splitHeader(header)) {
    if (key === null || !changes.has(key)) replaced += lines
    else {
      // A key that stands there twice is written once.
      replaced += missing.get(key) ?? ''
      missing.delete(key)
    }
  }
  for (const lines of missing.values()) {
    if (lines) replaced += (replaced && !replaced.endsWith('\n') ? '\n' : '') + lines
  }
  return replaced
}

/** `theirs`, with what `ours` has made of the lines of `base`. */
export function joinHeaders(base: string, ours: string, theirs: string): string {
  // With all that belongs to no key: comments, and the order.
  return theirs === base ? ours : replaceKeys(theirs, changedLines(base, ours))
}

/** A header with those keys of another one that it lacks. */
export function addMissingKeys(header: string, other: string): string {
  const known = linesByKey(header)
  return replaceKeys(header, new Map([...linesByKey(other)].filter(([key]) => !known.has(key))))
}

function changedLines(base: string, changed: string): Map<string, string | null> {
  const [before, after] = [linesByKey(base), linesByKey(changed)]
  const keys = [...new Set([...before.keys(), ...after.keys()])].filter(key => before.get(key) !== after.get(key))
  return new Map(keys.map(key => [key, after.get(key) ?? null]))
}

export function linesByKey(header: string): Map<string, string> {
  const lines = new Map<string, string>()
  for (const part of splitHeader(header)) {
    if (part.key !== null) lines.set(part.key, (lines.get(part.key) ?? '') + withLineEnd(part.lines))
  }
  return lines
}

function withLineEnd(lines: string): string {
  return lines.endsWith('\n') ? lines : `${lines}\n`
}
