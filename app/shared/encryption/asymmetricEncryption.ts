import { sha256 } from '@noble/hashes/sha2.js'
import { concatBytes, randomBytes } from '@noble/hashes/utils.js'
import nacl from 'tweetnacl'
import { base64ToBytes, bytesToBase64, toBytes } from '../bytes'

const MOST_OPENED = 5000

export interface AsymmetricEncryption {
  encrypt(text: string, privateKey: string, publicKey: string): string
  /** Fails for a text that was not sealed with this pair. */
  decrypt(sealedText: string, privateKey: string, publicKey: string): string
}

/**
 * The box from a private key to a public one. Agreeing on its key takes milliseconds, so that and the texts opened last
 * are kept, under a digest of the pair and until another pair comes.
 */
export function asymmetricEncryption(): AsymmetricEncryption {
  let last: { digest: string; sharedKey: Uint8Array; opened: Map<string, string> } | undefined

  function agree(privateKey: string, publicKey: string) {
    const digest = bytesToBase64(sha256(toBytes(`${privateKey} ${publicKey}`)))
    if (last?.digest !== digest) {
      last = {
        digest,
        sharedKey: nacl.box.before(base64ToBytes(publicKey), base64ToBytes(privateKey)),
        opened: new Map(),
      }
    }
    return last
  }

  return {
    encrypt(text, privateKey, publicKey) {
      const nonce = randomBytes(nacl.box.nonceLength)
      const box = nacl.box.after(toBytes(text), nonce, agree(privateKey, publicKey).sharedKey)
      return bytesToBase64(concatBytes(nonce, box))
    },

    decrypt(sealedText, privateKey, publicKey) {
      const { sharedKey, opened } = agree(privateKey, publicKey)
      const known = opened.get(sealedText)
      if (known !== undefined) return known

      const bytes = base64ToBytes(sealedText)
      const { nonceLength } = nacl.box
      const content = nacl.box.open.after(bytes.subarray(nonceLength), bytes.subarray(0, nonceLength), sharedKey)
      if (!content) throw new Error('The text was not sealed with these keys')
      const text = new TextDecoder().decode(content)
      if (opened.size >= MOST_OPENED) opened.clear()
      opened.set(sealedText, text)
      return text
    },
  }
}
