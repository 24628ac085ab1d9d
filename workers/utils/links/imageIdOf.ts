import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'

/**
 * The id of an image that was found on disk. It follows from the file's path: several converters may come upon the
 * same file at the same time, and all must make the same record.
 */
export function imageIdOf(vaultId: string, filepath: string): string {
  const hex = bytesToHex(sha256(utf8ToBytes(`${vaultId}\n${filepath}`)))
  return [hex.slice(0, 8), hex.slice(8, 12), `8${hex.slice(13, 16)}`, `8${hex.slice(17, 20)}`, hex.slice(20, 32)].join(
    '-',
  )
}
