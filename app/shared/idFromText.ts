import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'

/** A UUID that is the same for the same text, on every device. */
export function idFromText(text: string): string {
  const hex = bytesToHex(sha256(utf8ToBytes(text)))
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-8${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`
}

/** Whether `idFromText` has made the id. Where it puts an 8, those of `crypto.randomUUID` have a 4. */
export const isFromText = (id: string): boolean => id[14] === '8'
