import { sha512 } from '@noble/hashes/sha2.js'
import { bytesToHex, hexToBytes, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { fromHex, generator, hashOf, modulus, multiplier, power, randomExponent, toHex } from './group'

export interface SrpVerifier {
  /** Both as hexadecimal texts. */
  salt: string
  verifier: string
}

export interface SrpChallenge {
  salt: string
  serverKey: string
}

export interface SrpAnswer {
  clientKey: string
  proof: string
}

/** The user's side of SRP-6a: the account service can check the password without ever having seen it. */
export class SrpClient {
  constructor(
    private readonly username: string,
    private readonly password: string,
  ) {}

  createVerifier(salt = randomBytes(32)): SrpVerifier {
    return { salt: bytesToHex(salt), verifier: toHex(power(generator, this.secret(salt))) }
  }

  /** Proves knowledge of the password, for this one challenge. */
  answer(challenge: SrpChallenge): SrpAnswer {
    const serverKey = fromHex(challenge.serverKey) % modulus
    if (serverKey === 0n) throw new Error('The challenge would give the password away')

    const exponent = randomExponent()
    const clientKey = power(generator, exponent)
    const secret = this.secret(hexToBytes(challenge.salt))
    const base = (serverKey + modulus - ((multiplier * power(generator, secret)) % modulus)) % modulus
    const shared = power(base, exponent + hashOf(clientKey, serverKey) * secret)
    return { clientKey: toHex(clientKey), proof: hashOf(clientKey, serverKey, shared).toString(16) }
  }

  private secret(salt: Uint8Array): bigint {
    return hashOf(salt, sha512(utf8ToBytes(`${this.username}:${this.password}`)))
  }
}
