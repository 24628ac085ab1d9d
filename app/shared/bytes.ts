export function toImageDataUrl(base64: string, ext = 'png'): string {
  return `data:image/${ext.toLowerCase() === 'svg' ? 'svg+xml' : ext};base64,${base64}`
}

export function toBytes(values: ArrayLike<number> | string): Uint8Array {
  return typeof values === 'string' ? new TextEncoder().encode(values) : Uint8Array.from(values)
}

/** Of a byte array that lost its type on the way through JSON: {"0": 137, "1": 80, …}. */
export function bytesFromValues(values: Record<string, number>): Uint8Array {
  return Uint8Array.from(Object.values(values))
}

export async function blobToBytes(blob: Blob): Promise<Uint8Array> {
  return new Uint8Array(await blob.arrayBuffer())
}

export async function toDataUrl(blob: Blob): Promise<string> {
  return `data:${blob.type};base64,${bytesToBase64(await blobToBytes(blob))}`
}

const chunkSize = 0x8000

export function bytesToBase64(bytes: Uint8Array): string {
  const chunks: string[] = []
  // More arguments than this overflow the stack.
  for (let start = 0; start < bytes.length; start += chunkSize) {
    chunks.push(Reflect.apply(String.fromCharCode, null, bytes.subarray(start, start + chunkSize)) as string)
  }
  return btoa(chunks.join(''))
}

export function base64ToBytes(base64: string): Uint8Array {
  return bytesOfCharacters(atob(base64))
}

/** The lower byte of each character. */
export function bytesOfCharacters(text: string): Uint8Array {
  const bytes = new Uint8Array(text.length)
  // Ten times as fast as `Uint8Array.from`, and every sealed page passes here.
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index)
  return bytes
}
