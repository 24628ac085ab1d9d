import { sign, verify } from 'node:crypto'
import { validateStrict } from 'compare-versions'

/** What the feed offers. The file lies beside the feed. */
export interface Offer {
  version: string
  file: string
  size: number
  /** In hexadecimal. */
  sha512: string
}

function signedBytes({ version, file, size, sha512 }: Offer): Buffer {
  return Buffer.from(JSON.stringify(['velnor', version, file, size, sha512]))
}

/** Keys are Ed25519, as PEM. */
export function writeFeed(offer: Offer, privateKey: string): string {
  const signature = sign(null, signedBytes(offer), privateKey).toString('base64')
  return JSON.stringify({ ...offer, signature }, null, 2)
}

export function readFeed(text: string, publicKey: string): Offer {
  const { version, file, size, sha512, signature } = JSON.parse(text) as Offer & { signature?: unknown }
  const offer = { version, file, size, sha512 }
  const isSigned =
    typeof signature === 'string' && verify(null, signedBytes(offer), publicKey, Buffer.from(signature, 'base64'))
  if (!isSigned) throw new Error('The update feed is not signed with the key of this release')
  if (!validateStrict(version)) throw new Error('The update feed names no version')
  return offer
}
