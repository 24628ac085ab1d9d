/*
 * Turns a passphrase into a key and seals the account's key set under it. putUnderPassphrase makes
 * new salts, derives the key and seals; opening needs derivePassphraseKey with those same stored
 * salts, then decryptUserPrivateKeys. Former key sets are sealed under a digest of a set's private
 * key instead, so they open without the passphrase once that set is open. Keys, salts and secrets
 * pass between these functions as base64.
 */
import { randomBytes } from '@noble/hashes/utils.js'
import nacl from 'tweetnacl'
import { base64ToBytes, bytesToBase64 } from '../bytes'
import { formerKeysDatagram, userPrivateKeysDatagram } from './datagrams'
import { keyedDigest } from './keyedDigest'
import { open, seal } from './sealedText'
import type { SealedKeySet, UserKeySet } from './UserKeySet'

/** Every device of an account has to derive the same key, so these can never change. */
const argon2Cost = { memorySize: 64 * 1024, iterations: 3, parallelism: 1, hashLength: 32 }
/**
 * Part of the derivation: with another text the same passphrase and salts give another key, and
 * stored key sets no longer open.
 */
const HKDF_INFO = 'velnor passphrase key'

export function generateSalt(): string {
  return bytesToBase64(randomBytes(16))
}

/** An accent may be typed as one sign or as two, depending on the keyboard. */
export async function passwordDerivedSecret(passphrase: string, salt: string): Promise<string> {
  const { argon2id } = await import('hash-wasm')
  // normalize() composes the signs, so `e` with a combining accent and the single sign `é` give
  // the same secret.
  return bytesToBase64(await argon2id({ ...argon2Cost, password: passphrase.normalize(), salt, outputType: 'binary' }))
}

export async function deriveHKDF(secret: string, salt: string): Promise<string> {
  const material = await crypto.subtle.importKey('raw', Uint8Array.from(base64ToBytes(secret)), 'HKDF', false, [
    'deriveBits',
  ])
  const encoder = new TextEncoder()
  // The salt goes in as the bytes of its base64 text, not decoded. Decoding it first would change
  // the derived key.
  const derivation = { name: 'HKDF', hash: 'SHA-256', salt: encoder.encode(salt), info: encoder.encode(HKDF_INFO) }
  return bytesToBase64(new Uint8Array(await crypto.subtle.deriveBits(derivation, material, 256)))
}

/** The key that opens the account's key set. */
export async function derivePassphraseKey(
  passphrase: string,
  salts: Omit<SealedKeySet, 'privateKeys'>,
): Promise<string> {
  return deriveHKDF(await passwordDerivedSecret(passphrase, salts.passphraseSalt), salts.hkdfSalt)
}

export function createUserPrivateKeys(): UserKeySet {
  const box = nacl.box.keyPair.fromSecretKey(randomBytes(nacl.box.secretKeyLength))
  // The secret key that comes out is 64 bytes long, the 32-byte seed followed by the public key,
  // so signingPrivateKey is not the seed alone.
  const signing = nacl.sign.keyPair.fromSeed(randomBytes(nacl.sign.seedLength))
  return {
    publicKey: bytesToBase64(box.publicKey),
    privateKey: bytesToBase64(box.secretKey),
    signingPublicKey: bytesToBase64(signing.publicKey),
    signingPrivateKey: bytesToBase64(signing.secretKey),
  }
}

export function encryptUserPrivateKeys(keys: UserKeySet, passphraseKey: string): string {
  return seal(userPrivateKeysDatagram, keys, passphraseKey)
}

export function decryptUserPrivateKeys(privateKeys: string, passphraseKey: string): UserKeySet {
  return open(userPrivateKeysDatagram, privateKeys, passphraseKey)
}

/** Tells one key set from another, and nothing else of it. */
export function keySetIdOf({ privateKey }: UserKeySet): string {
  // The label has to differ from the one for former keys, or this id would be the very key that
  // opens them.
  return keyedDigest(privateKey, 'velnor key set')
}

export function sealFormerKeys(former: UserKeySet[], { privateKey }: UserKeySet): string {
  // Opens again only with the same key set that is passed here, so the list must be sealed anew
  // when another set takes its place.
  return seal(formerKeysDatagram, former, keyedDigest(privateKey, 'velnor former keys'))
}

export function openFormerKeys(former: string, { privateKey }: UserKeySet): UserKeySet[] {
  return open(formerKeysDatagram, former, keyedDigest(privateKey, 'velnor former keys'))
}

/** With salts of its own. */
export async function putUnderPassphrase(
  keys: UserKeySet,
  passphrase: string,
): Promise<{ sealed: SealedKeySet; passphraseKey: string }> {
  const salts = { passphraseSalt: generateSalt(), hkdfSalt: generateSalt() }
  const passphraseKey = await derivePassphraseKey(passphrase, salts)
  // The derived key is returned as well, which spares the caller a second run of the slow
  // derivation.
  return { sealed: { ...salts, privateKeys: encryptUserPrivateKeys(keys, passphraseKey) }, passphraseKey }
}
