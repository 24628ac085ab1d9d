/** As base64. */
export interface KeyPair {
  publicKey: string
  privateKey: string
}

/** An account's keys: the pair to which the keys of records are sealed, and one for signatures. */
export interface UserKeySet extends KeyPair {
  signingPublicKey: string
  signingPrivateKey: string
}

/** The key set as the user record holds it, under a key that is derived from the passphrase with the two salts. */
export interface SealedKeySet {
  privateKeys: string
  passphraseSalt: string
  hkdfSalt: string
}

/**
 * What opens the records that this device has sealed: the account's key set, as it was last unlocked here. The account
 * can have another one since, when a backup of the backend was put back that did not know of this one.
 */
export interface HeldKeys {
  privateKeys: string
  passphraseSalt?: string | null
  hkdfSalt?: string | null
  /** Unknown until they are unlocked. */
  keySetId?: string
  /** Still earlier sets, sealed with this one. */
  former?: string
}

/** What the user keeps, to open the key set without the passphrase. */
export interface RecoveryFile {
  id: string
  recoveryKey: string
}

export type RecoveryCheck = { isValid: boolean; keys: UserKeySet | null }
