import { timingSafeEqual } from 'node:crypto'
import { fromHex, generator, hashOf, modulus, multiplier, power, randomExponent, toHex } from '@/shared/srp/group'
import type { SrpAnswer } from '@/shared/srp/SrpClient'

/** The backend's side of one SRP-6a log-in. */
export class PasswordChallenge {
  readonly serverKey: string
  private readonly exponent = randomExponent()

  constructor(readonly verifier: string) {
    this.serverKey = toHex((multiplier * fromHex(verifier) + power(generator, this.exponent)) % modulus)
  }

  isMetBy(answer: SrpAnswer): boolean {
    const clientKey = fromHex(answer.clientKey) % modulus
    // A client key of zero would make the shared secret zero, whatever the password.
    if (clientKey === 0n) return false

    const serverKey = fromHex(this.serverKey)
    const base = (clientKey * power(fromHex(this.verifier), hashOf(clientKey, serverKey))) % modulus
    const expected = hashOf(clientKey, serverKey, power(base, this.exponent))
    return timingSafeEqual(Buffer.from(toHex(expected)), Buffer.from(toHex(fromHex(answer.proof))))
  }
}
