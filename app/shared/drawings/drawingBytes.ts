const marks: [encoding: string, ...start: number[]][] = [
  ['utf-16le', 0xff, 0xfe],
  ['utf-16be', 0xfe, 0xff],
  ['utf-8', 0xef, 0xbb, 0xbf],
  ['utf-16le', 0x3c, 0],
  ['utf-16be', 0, 0x3c],
]

/** The text of a drawing's file, in the encoding that the file names. */
export function decodeDrawing(bytes: Uint8Array): string {
  const marked = marks.find(([, ...start]) => start.every((byte, index) => bytes[index] === byte))?.[0]
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, 1000))
  const named = /^\s*<\?xml[^>]*\sencoding\s*=\s*["']([^"']+)/.exec(head)?.[1]
  try {
    return new TextDecoder(marked ?? named ?? 'utf-8').decode(bytes)
  } catch {
    return new TextDecoder().decode(bytes)
  }
}

/** The drawing that an address holds itself. Null for any other address. */
export function drawingOfAddress(address: string): string | null {
  const [, parameters, data] = /^\s*data:([^,]*),([^]*)$/i.exec(address) ?? []
  if (parameters === undefined || !/svg|xml/i.test(parameters)) return null
  const bytes = fromPercents(data!)
  if (!/;\s*base64/i.test(parameters)) return decodeDrawing(bytes)
  try {
    const text = atob(new TextDecoder('latin1').decode(bytes))
    return decodeDrawing(Uint8Array.from(text, sign => sign.charCodeAt(0)))
  } catch {
    return '' // No browser reads it.
  }
}

function fromPercents(text: string): Uint8Array {
  const encoded = new TextEncoder().encode(text)
  const bytes = new Uint8Array(encoded.length)
  let length = 0
  for (let index = 0; index < encoded.length; index++) {
    const code = encoded[index] === 0x25 ? String.fromCharCode(encoded[index + 1] ?? 0, encoded[index + 2] ?? 0) : ''
    const isByte = /^[\da-f]{2}$/i.test(code)
    bytes[length++] = isByte ? parseInt(code, 16) : encoded[index]!
    if (isByte) index += 2
  }
  return bytes.subarray(0, length)
}
