const idsPerFill = 256
const bytes = new Uint8Array(idsPerFill * 16)
const hex = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'))
let used = idsPerFill

/** A random UUID. Asking the system for each one alone takes longer than reading the task that it is for. */
export function createId(): string {
  if (used === idsPerFill) {
    crypto.getRandomValues(bytes)
    used = 0
  }
  const start = used++ * 16
  bytes[start + 6] = (bytes[start + 6]! & 0x0f) | 0x40
  bytes[start + 8] = (bytes[start + 8]! & 0x3f) | 0x80

  let id = ''
  for (let at = 0; at < 16; at++) {
    if (at === 4 || at === 6 || at === 8 || at === 10) id += '-'
    id += hex[bytes[start + at]!]!
  }
  return id
}
