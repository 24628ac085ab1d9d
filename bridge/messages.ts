import type { HostEvent } from './HostEvents'

/** What a page sends over its socket. A request without an `id` expects no answer. */
export type PageMessage =
  | { id?: number; channel: string; payload?: unknown }
  | { taken: number }
  | { port: number; open: string }
  | { port: number; message: unknown }
  | { port: number; close: true }

/** What the host sends back. */
export type HostMessage =
  | { id: number; reply?: unknown }
  | { id: number; error: string }
  /** With a `receipt`: the host sends it again to the next page until this one says that it was taken. */
  | { event: HostEvent; data: unknown[]; receipt?: number }
  | { notification: number; title: string; body: string; silent: boolean }
  | { port: number; message: unknown }
  | { port: number; close: true }

/**
 * The text form of a message. JSON knows neither bytes nor dates: where a message has some, they stand in it under a
 * key that occurs nowhere else, and the text begins with that key. Bytes follow behind the text.
 */
export function encodeMessage(message: PageMessage | HostMessage): string | Uint8Array<ArrayBuffer> {
  const key = crypto.randomUUID()
  const bytes: Uint8Array[] = []
  let size = 0
  let special = false

  const text = JSON.stringify(message, function (this: Record<string, unknown>, name: string, value: unknown) {
    const original = this[name]
    if (original instanceof Date) {
      special = true
      return { [key]: original.getTime() }
    }
    if (original instanceof Uint8Array) {
      special = true
      bytes.push(original)
      size += original.length
      return { [key]: [size - original.length, size] }
    }
    return value
  })
  if (!special) return text
  return bytes.length === 0 ? key + text : joinBytes(new TextEncoder().encode(key + text), bytes, size)
}

export function decodeMessage(data: string | Uint8Array): unknown {
  if (typeof data === 'string') return data.startsWith('{') ? (JSON.parse(data) as unknown) : revive(data)

  const start = 4 + new DataView(data.buffer, data.byteOffset).getUint32(0)
  return revive(new TextDecoder().decode(data.subarray(4, start)), data.subarray(start))
}

function revive(keyAndText: string, bytes?: Uint8Array): unknown {
  const key = keyAndText.slice(0, keyLength)
  return JSON.parse(keyAndText.slice(keyLength), (_name, value: unknown) => {
    if (typeof value !== 'object' || value === null || !Object.hasOwn(value, key)) return value
    const special = (value as Record<string, number | [start: number, end: number]>)[key]!
    if (typeof special === 'number') return new Date(special)
    // Copied, so that one small part does not keep the whole message in memory.
    return new Uint8Array(bytes?.subarray(...special) ?? [])
  })
}

/** Of a random UUID. */
const keyLength = 36

/** The length of the text, the text, then the bytes. */
function joinBytes(text: Uint8Array, bytes: Uint8Array[], size: number): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(4 + text.length + size)
  new DataView(whole.buffer).setUint32(0, text.length)
  whole.set(text, 4)
  let position = 4 + text.length
  for (const part of bytes) {
    whole.set(part, position)
    position += part.length
  }
  return whole
}
