/** In front of a secret that only this device can open. It stays so while the system's key ring is locked. */
export const SEALED_ON_DEVICE = 'sealed-on-device:'

/** What the person is told then. */
export const lockedKeyRing = 'The key ring of this computer is locked.'

export function isSealedOnDevice(secret: string | undefined): boolean {
  return secret?.startsWith(SEALED_ON_DEVICE) ?? false
}
