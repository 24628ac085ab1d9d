import type { RuntimeConfig } from '@/shared/config'

/** Seals a session's key so that only this device can open it. Both fail where the system has no secure storage. */
interface DeviceVault {
  seal(key: string): Promise<string>
  open(sealedKey: string): Promise<string>
}

/** The secure storage of a phone, as its shell offers it. */
interface MobileSecureStorage {
  setSynchronize(isSynchronized: boolean): Promise<void>
  get(key: string): Promise<unknown>
  set(key: string, value: string): Promise<void>
}

const DEVICE_KEY = 'sessionKey'

export function deviceVault({ platform }: RuntimeConfig): DeviceVault {
  return platform === 'mobile' ? phoneVault : keyRingVault
}

const keyRingVault: DeviceVault = {
  seal: key => keyRing().encrypt(key),
  open: sealedKey => keyRing().decrypt(sealedKey),
}

const phoneVault: DeviceVault = {
  async seal(sessionKey) {
    const { createSymmetricKey, deviceDatagram, seal } = await import('@/shared/encryption')
    const deviceKey = createSymmetricKey()
    await secureStorage().setSynchronize(false)
    await secureStorage().set(DEVICE_KEY, deviceKey)
    return seal(deviceDatagram, { sessionKey }, deviceKey)
  },

  async open(sealedKey) {
    const { deviceDatagram, open } = await import('@/shared/encryption')
    const deviceKey = await secureStorage().get(DEVICE_KEY)
    if (typeof deviceKey !== 'string') throw new Error('The key of this device is gone')
    return open(deviceDatagram, sealedKey, deviceKey).sessionKey
  },
}

function keyRing() {
  if (!window.hostBridge) throw new Error('There is no key ring')
  return window.hostBridge.crypto
}

function secureStorage(): MobileSecureStorage {
  const shell = window as { Capacitor?: { Plugins?: { SecureStorage?: MobileSecureStorage } } }
  const storage = shell.Capacitor?.Plugins?.SecureStorage
  if (!storage) throw new Error('There is no secure storage')
  return storage
}
