const idsPerFill = 256
const form = 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'
const idLength = form.length
const choices: Record<string, string> = { x: '0123456789abcdef', y: '89ab' }
/** Sixteen for each place, of which chance picks one. */
const signsByPlace = [...form].map(sign => new TextEncoder().encode(''.padEnd(16, choices[sign] ?? sign)))

let ids = ''
let used = 0

/** A random UUID, where thousands are needed: asking the system for each one alone takes longer than using it. */
export function createId(): string {
  if (used === ids.length) {
    ids = createIds()
    used = 0
  }
  used += idLength
  return ids.slice(used - idLength, used)
}

/** As one text, since ids that are joined from pieces are slow to read. */
function createIds(): string {
  const signs = crypto.getRandomValues(new Uint8Array(idsPerFill * idLength))
  for (let at = 0; at < signs.length; at++) signs[at] = signsByPlace[at % idLength]![signs[at]! & 15]!
  return new TextDecoder().decode(signs)
}
