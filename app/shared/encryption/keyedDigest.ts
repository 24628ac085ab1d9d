import { hmac } from '@noble/hashes/hmac.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { base64ToBytes, bytesToBase64, toBytes } from '../bytes'

/** 32 bytes as base64 that only a holder of the key can make of the text. They can serve as a key themselves. */
export function keyedDigest(key: string, text: string): string {
  return bytesToBase64(hmac(sha256, base64ToBytes(key), toBytes(text)))
}
