import { chacha20poly1305 } from '@noble/ciphers/chacha.js'
import { concatBytes, randomBytes } from '@noble/hashes/utils.js'
import { base64ToBytes, bytesToBase64, toBytes } from '../bytes'
import type { Datagram } from './datagrams'

const FRAMING_VERSION = '0.1.0'
const NONCE_LENGTH = 12

export function createSymmetricKey(): string {
  return bytesToBase64(randomBytes(32))
}

/** The header travels in the clear, and is authenticated with the body. */
export function seal<Value>(datagram: Datagram<Value>, value: Value, key: string): string {
  const nonce = randomBytes(NONCE_LENGTH)
  const fields = [...[FRAMING_VERSION, datagram.version, datagram.type].map(toBytes), nonce]
  const header = withLength(concatBytes(...fields.map(withLength)))
  const body = chacha20poly1305(base64ToBytes(key), nonce, header).encrypt(datagram.serialize(value))
  return bytesToBase64(concatBytes(header, body))
}

/** Fails for a wrong key, for a text that was changed, and for one of another kind. */
export function open<Value>(datagram: Datagram<Value>, sealedText: string, key: string): Value {
  const bytes = base64ToBytes(sealedText)
  const [headerBody, body] = takeField(bytes)
  const [framing, afterFraming] = takeField(headerBody)
  const [version, afterVersion] = takeField(afterFraming)
  const [type, afterType] = takeField(afterVersion)
  const [nonce, leftOver] = takeField(afterType)
  if (toText(framing) !== FRAMING_VERSION || leftOver.length > 0) throw new Error('The sealed text has an unknown form')

  const header = bytes.subarray(0, bytes.length - body.length)
  const opened = chacha20poly1305(base64ToBytes(key), nonce, header).decrypt(body)
  if (toText(type) !== datagram.type || !datagram.accepts.test(toText(version))) {
    throw new Error(`The sealed text is no ${datagram.type} of a known version`)
  }
  return datagram.deserialize(opened)
}

/** The length goes in front, seven bits to a byte. */
function withLength(field: Uint8Array): Uint8Array {
  const length: number[] = []
  let rest = field.length
  for (; rest >= 0x80; rest >>>= 7) length.push((rest & 0x7f) | 0x80)
  return concatBytes(Uint8Array.of(...length, rest), field)
}

function takeField(bytes: Uint8Array): [field: Uint8Array, rest: Uint8Array] {
  const start = bytes.subarray(0, 4).findIndex(byte => byte < 0x80) + 1
  const end = start + bytes.subarray(0, start).reduceRight((length, byte) => length * 0x80 + (byte & 0x7f), 0)
  if (start === 0 || end > bytes.length) throw new Error('The header of the sealed text cannot be read')
  return [bytes.subarray(start, end), bytes.subarray(end)]
}

function toText(bytes: Uint8Array): string {
  return new TextDecoder().decode(bytes)
}
