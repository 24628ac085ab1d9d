const marks: [encoding: string, ...start: number[]][] = [
  ['utf-16le', 0xff, 0xfe],
  ['utf-16be', 0xfe, 0xff],
  ['utf-8', 0xef, 0xbb, 0xbf],
  ['utf-16le', 0x3c, 0],
  ['utf-16be', 0, 0x3c],
]

/** The text of a drawing's file. Some browsers believe the encoding that it names, and others don't: then there are two. */
export function decodeDrawing(bytes: Uint8Array): string[] {
  const marked = marks.find(([, ...start]) => start.every((byte, index) => bytes[index] === byte))?.[0]
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, 1000))
  const named = /^\s*<\?xml[^>]*\sencoding\s*=\s*["']([^"']+)/.exec(head)?.[1]
  const encodings = marked ? [marked] : new Set(['utf-8', named?.toLowerCase() ?? 'utf-8'])
  return [...encodings].flatMap(encoding => {
    try {
      return new TextDecoder(encoding).decode(bytes)
    } catch {
      return []
    }
  })
}

/** The drawing that an address holds itself, in each way in which it can be read. None for any other address. */
export function drawingsOfAddress(address: string): string[] {
  const [start, parameters] = /^[\0- ]*d\s*a\s*t\s*a\s*:([^,]*),/i.exec(address) ?? []
  if (start === undefined || !/svg|xml/i.test(parameters!.replace(/\s/g, ''))) return []
  const data = address.slice(start.length)
  const drawings = decodeDrawing(fromPercents(data))
  if (!/base64/i.test(parameters!.replace(/\s/g, ''))) return drawings
  try {
    const text = atob(new TextDecoder('latin1').decode(fromPercents(data.replace(/#[^]*/, ''))))
    return [...drawings, ...decodeDrawing(Uint8Array.from(text, sign => sign.charCodeAt(0)))]
  } catch {
    return drawings
  }
}

/** The bytes of an address, in which some are written as `%41`. */
export function fromPercents(text: string): Uint8Array {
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
