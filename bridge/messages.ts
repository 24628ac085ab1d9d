import type { HostEvent } from './HostEvents'

/** What a page sends over its socket. A request without an `id` expects no answer. */
export type PageMessage = { id?: number; channel: string; payload?: unknown } | { taken: number; failed?: boolean }

/** What the host sends back. */
export type HostMessage =
  | { id: number; reply?: unknown }
  | { id: number; error: string }
  /** With a `receipt`: the host sends it again to the next page until this one says that it was taken. */
  | { event: HostEvent; data: unknown[]; receipt?: number }
  | { notification: number; title: string; body: string; silent: boolean; requireInteraction: boolean }
  /** Takes it away again. */
  | { notification: number; title?: undefined }

/**
 * The text form of a message. JSON knows neither bytes nor dates: where a message has some, they stand in it under a
 * key that occurs nowhere else, and the text begins with that key. Bytes follow behind the text.
 */
export function encodeMessage(message: unknown): string | Uint8Array<ArrayBuffer> {
  const bytes: Uint8Array[] = []
  const text = holdsSpecial(message) ? stringifySpecial(message, bytes) : JSON.stringify(message)
  if (bytes.length > 0) return joinBytes(new TextEncoder().encode(text), bytes)
  // The browser takes long texts in much faster as bytes.
  return text.length > 16_384 ? new TextEncoder().encode(text) : text
}

/** Looking first is worth it: whole folders travel this way, and they hold only texts and numbers. */
function holdsSpecial(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false
  if (value instanceof Date || value instanceof Uint8Array) return true
  for (const key in value) if (holdsSpecial((value as Record<string, unknown>)[key])) return true
  return false
}

function stringifySpecial(message: unknown, bytes: Uint8Array[]): string {
  const key = crypto.randomUUID()
  let size = 0
  const text = JSON.stringify(message, function (this: Record<string, unknown>, name: string, value: unknown) {
    const original = this[name]
    if (original instanceof Date) return { [key]: original.getTime() }
    if (!(original instanceof Uint8Array)) return value
    bytes.push(original)
    size += original.length
    return { [key]: [size - original.length, size] }
  })
  return key + text
}

export function decodeMessage(data: string | Uint8Array): unknown {
  if (typeof data === 'string') return read(data)
  if (data[0] !== 0) return read(new TextDecoder().decode(data))
  const start = headLength + new DataView(data.buffer, data.byteOffset).getUint32(1)
  return read(new TextDecoder().decode(data.subarray(headLength, start)), data.subarray(start))
}

function read(text: string, bytes?: Uint8Array): unknown {
  return text.startsWith('{') ? (JSON.parse(text) as unknown) : revive(text, bytes)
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

/** A zero, with which no text begins, and the length of the text. */
const headLength = 5

/** The head, the text, then the bytes. */
function joinBytes(text: Uint8Array, bytes: Uint8Array[]): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(headLength + text.length + bytes.reduce((size, part) => size + part.length, 0))
  new DataView(whole.buffer).setUint32(1, text.length)
  let position = headLength
  for (const part of [text, ...bytes]) {
    whole.set(part, position)
    position += part.length
  }
  return whole
}
