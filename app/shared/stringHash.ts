import { HASH_SEED } from './constants'

/** The 32-bit MurmurHash3 of a text; label colours are picked by it and stored hashes compared. -1 without a text. */
export function stringHash(text: string | null | undefined, seed = HASH_SEED): number {
  if (!text) return -1

  let hash = seed
  const pairs = text.length - (text.length % 2)
  for (let index = 0; index < pairs; index += 2) {
    hash ^= scrambled(text.charCodeAt(index) | (text.charCodeAt(index + 1) << 16))
    hash = Math.imul(rotated(hash, 13), 5) + 0xe6546b64
  }
  if (pairs < text.length) hash ^= scrambled(text.charCodeAt(pairs))
  return spread(hash ^ (text.length * 2))
}

function scrambled(block: number): number {
  return Math.imul(rotated(Math.imul(block, 0xcc9e2d51), 15), 0x1b873593)
}

function rotated(value: number, bits: number): number {
  return (value << bits) | (value >>> (32 - bits))
}

function spread(hash: number): number {
  hash = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b)
  hash = Math.imul(hash ^ (hash >>> 13), 0xc2b2ae35)
  return (hash ^ (hash >>> 16)) >>> 0
}
