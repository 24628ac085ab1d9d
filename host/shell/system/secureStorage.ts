import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { PlatformFlags } from '../../Host'
import type { SecureStorage } from '../DesktopShell'
import { linuxKeyRing } from './keyRing/linuxKeyRing'
import { macKeyRing } from './keyRing/macKeyRing'
import { windowsKeyRing } from './keyRing/windowsKeyRing'

/** Keeps one key for this user where other users and programs do not get at it. */
export interface KeyRing {
  /** Null when no key was ever kept. Fails when the system has no key ring or it stays locked. */
  read(): Promise<Buffer | null>
  write(key: Buffer): Promise<void>
}

const algorithm = 'aes-256-gcm'
const nonceLength = 12
const tagLength = 16
/** Milliseconds. */
const FAILURE_LASTS = 10_000

/** Encrypts with a key of our own, which the system's key ring holds. */
export function createSecureStorage(keyRing: KeyRing): SecureStorage {
  let opened: Promise<Buffer> | null = null

  /**
   * Asked once a run. Who declines to unlock the key ring is not asked again for each secret, but when they try something
   * later.
   */
  function key(): Promise<Buffer> {
    opened ??= readOrCreateKey(keyRing).catch((cause: unknown) => {
      setTimeout(() => (opened = null), FAILURE_LASTS).unref()
      throw new Error('Secure storage is not available on this system', { cause })
    })
    return opened
  }

  return {
    async encrypt(text) {
      const nonce = randomBytes(nonceLength)
      const cipher = createCipheriv(algorithm, await key(), nonce)
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), sealed])
    },

    async decrypt(cipher) {
      const text = Buffer.from(cipher)
      const decipher = createDecipheriv(algorithm, await key(), text.subarray(0, nonceLength), {
        authTagLength: tagLength,
      })
      decipher.setAuthTag(text.subarray(nonceLength, nonceLength + tagLength))
      return decipher.update(text.subarray(nonceLength + tagLength), undefined, 'utf8') + decipher.final('utf8')
    },
  }
}

async function readOrCreateKey(keyRing: KeyRing): Promise<Buffer> {
  const kept = await keyRing.read()
  if (kept) return kept
  const created = randomBytes(32)
  await keyRing.write(created)
  return created
}

export function systemKeyRing({ isMac, isWindows }: PlatformFlags, profile: string): KeyRing {
  if (isMac) return macKeyRing
  return isWindows ? windowsKeyRing(profile) : linuxKeyRing
}
