import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto'

const cipher = 'aes-256-gcm'
const [nonceLength, tagLength] = [12, 16]

/** Seals texts that must be of no use to whoever gets at the database. */
export class SecretBox {
  private readonly key: Buffer

  constructor(secret: string, purpose: string) {
    this.key = Buffer.from(hkdfSync('sha256', secret, '', purpose, 32))
  }

  seal(text: string): string {
    const nonce = randomBytes(nonceLength)
    const sealer = createCipheriv(cipher, this.key, nonce)
    const sealed = Buffer.concat([sealer.update(text), sealer.final()])
    return Buffer.concat([nonce, sealer.getAuthTag(), sealed]).toString('base64')
  }

  /** Undefined when the secret has changed since the text was sealed. */
  open(text: string): string | undefined {
    try {
      const sealed = Buffer.from(text, 'base64')
      const opener = createDecipheriv(cipher, this.key, sealed.subarray(0, nonceLength))
      opener.setAuthTag(sealed.subarray(nonceLength, nonceLength + tagLength))
      return Buffer.concat([opener.update(sealed.subarray(nonceLength + tagLength)), opener.final()]).toString()
    } catch {
      return undefined
    }
  }
}
