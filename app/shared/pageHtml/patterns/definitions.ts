/** A line that gives an address a name, `[p]: Plan.md "My plan"`. Links refer to it: `[see here][p]`. */
export const definitionPattern =
  /^( {0,3}\[((?:\\.|[^\\\]^])(?:\\.|[^\\\]])*)\]:[ \t]*)(<[^<>]+>|<?[^\s>]+>?)(?:[ \t]+["'(](.*)["')])?[ \t]*$/

export interface LinkDefinition {
  name: string
  href: string
  title: string | undefined
  /** The indexes of the address in the line, as it is written. */
  hrefFrom: number
  hrefTo: number
}

export function readDefinition(line: string): LinkDefinition | null {
  const match = line.includes(']:') ? definitionPattern.exec(line) : null
  if (!match) return null
  const [, { length: hrefFrom } = '', text = '', written = '', title] = match
  const href = written.replace(/^<|>$/g, '').replace(/\\([()_*~])/g, '$1')
  return { name: text.trim().replace(/\s+/g, ' '), href, title, hrefFrom, hrefTo: hrefFrom + written.length }
}

const LONG_LINE = 10_000

/**
 * Whether a line defines a picture with all its bytes: `[photo]: data:image/png;base64,…`. To draw such a line as text
 * takes the window many seconds.
 */
export function holdsPictureBytes(line: string): boolean {
  return line.length > LONG_LINE && readDefinition(line)?.href.startsWith('data:') === true
}
