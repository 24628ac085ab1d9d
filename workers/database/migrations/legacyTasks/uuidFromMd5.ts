import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'

/** The same id for the same text, so that a second run finds what the first one made. */
export function uuidFromMd5(text: string): string {
  const hex = bytesToHex(md5(utf8ToBytes(text)))
  return [hex.slice(0, 8), hex.slice(8, 12), `4${hex.slice(12, 15)}`, `8${hex.slice(15, 18)}`, hex.slice(18, 30)].join(
    '-',
  )
}
