/** Gives an address to the links that refer to it by name. */
export const definitionPattern =
  /^ {0,3}\[((?:\\.|[^\\\]^])(?:\\.|[^\\\]])*)\]:[ \t]*<?([^\s>]+)>?(?:[ \t]+["'(](.*)["')])?[ \t]*$/

export interface LinkDefinition {
  name: string
  href: string
  title: string | undefined
}

export function readDefinition(line: string): LinkDefinition | null {
  const match = line.includes(']:') ? definitionPattern.exec(line) : null
  if (!match) return null
  const [, text = '', address = '', title] = match
  return { name: text.trim().replace(/\s+/g, ' '), href: address.replace(/\\([()_*~])/g, '$1'), title }
}

const LONG_LINE = 10_000

/** Such a line holds a picture for others. Drawn, a single one takes a window many seconds. */
export function holdsPictureBytes(line: string): boolean {
  return line.length > LONG_LINE && readDefinition(line)?.href.startsWith('data:') === true
}
