/*
 * Finds a datagram by the name of its type and gives back a pair of functions that seal and open
 * with it, under a key passed with each call. A type must be registered before symmetric is asked
 * for it, or that throws.
 */
import { asymmetricEncryption } from './asymmetricEncryption'
import type { Datagram } from './datagrams'
import { open, seal } from './sealedText'

export interface SymmetricEncryption<Value> {
  encrypt(data: Value, key: string): string
  decrypt(sealedText: string, key: string): Value
}

/** Seals and opens values by the name of their kind. */
export class DatagramRegistry {
  /**
   * Shared by all callers, because it keeps the agreed key and the opened texts between calls.
   */
  readonly asymmetric = asymmetricEncryption()
  private readonly datagrams = new Map<string, Datagram>()

  registerDatagram(datagram: Datagram): void {
    // A later datagram of the same type replaces the earlier one.
    this.datagrams.set(datagram.type, datagram)
  }

  symmetric(type: string): SymmetricEncryption<object> {
    const datagram = this.datagrams.get(type)
    if (!datagram) throw new Error(`There is no datagram ${type}`)
    return this.symmetricEncryption(datagram)
  }

  symmetricEncryption<Value>(datagram: Datagram<Value>): SymmetricEncryption<Value> {
    return { encrypt: (data, key) => seal(datagram, data, key), decrypt: (text, key) => open(datagram, text, key) }
  }
}
