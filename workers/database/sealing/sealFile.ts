import { base64ToBytes, bytesToBase64 } from '@/shared/bytes'
import type { UnlockedKeys } from './UnlockedKeys'

const PURPOSE = 'chosen files'
const CIPHER = 'AES-GCM'
const NONCE_LENGTH = 12

function importKey(key: string, use: 'encrypt' | 'decrypt'): Promise<CryptoKey> {
  return crypto.subtle.importKey('raw', Uint8Array.from(base64ToBytes(key)), CIPHER, false, [use])
}

/**
 * Encrypts a file for this device alone. The browser does so in milliseconds, beside all threads. The form that other
 * devices read takes one thread thirty times as long.
 */
export async function sealFile(keys: UnlockedKeys, file: Blob): Promise<string> {
  const iv = crypto.getRandomValues(new Uint8Array(NONCE_LENGTH))
  const key = await importKey(keys.deriveKey(PURPOSE), 'encrypt')
  const sealed = await crypto.subtle.encrypt({ name: CIPHER, iv }, key, await file.arrayBuffer())
  return bytesToBase64(iv) + bytesToBase64(new Uint8Array(sealed))
}

/** As base64. Null when it was sealed with keys that are not known here. */
export async function openFile(keys: UnlockedKeys, text: string): Promise<string | null> {
  const bytes = Uint8Array.from(base64ToBytes(text))
  const cipher = { name: CIPHER, iv: bytes.subarray(0, NONCE_LENGTH) }
  for (const derived of keys.deriveKeys(PURPOSE)) {
    const key = await importKey(derived, 'decrypt')
    const opened = await crypto.subtle.decrypt(cipher, key, bytes.subarray(NONCE_LENGTH)).catch(() => null)
    if (opened) return bytesToBase64(new Uint8Array(opened))
  }
  return null
}
