import { RepositoryClient } from '@/bus/database/RepositoryClient'
import type { AppServices } from '@/services'
import { bytesFromValues } from '@/shared/bytes'
import { DatabaseOperation, ServiceKey } from '@/shared/constants'
import { runsInBrowser } from '@/shared/platform'
import { deviceVault } from './deviceVault'

interface SessionRow {
  id: string
  sessionKey?: string | CryptoKeyPair
}

const callerContext = 'encryption/encryption restoreKeyFromSession'

export function sessionIdentifier(userId: string): string {
  return `session-${userId}`
}

/**
 * Keeps the passphrase key for the next start, under a key that the system guards. Fails, with nothing stored, where the
 * system guards none.
 */
export async function storeKeyInSession(services: AppServices, hkdf: string, userId: string): Promise<void> {
  const { sessionKey, entry } = await (runsInBrowser(services.config)
    ? sealInBrowser(hkdf)
    : sealOnDevice(services, hkdf))
  await sessionRows(services).save('', { id: userId, sessionKey })
  services.appStorage.set(sessionIdentifier(userId), entry)
}

/** Whether the keys were unlocked with what an earlier start has kept. */
export async function restoreKeyFromSession(services: AppServices, userId: string): Promise<boolean> {
  const { appStorage, config, serviceRegistry } = services
  const entry = appStorage.get(sessionIdentifier(userId))
  if (typeof entry !== 'string') return false

  if (runsInBrowser(config)) {
    const payload = { data: bytesFromValues(JSON.parse(atob(entry)) as Record<string, number>), userId }
    const asked = { payload, callerContext }
    return (await serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.RESTORE_SESSION_KEY, asked)) === true
  }
  const { sessionKey } = (await sessionRows(services).retrieve('', userId)) ?? {}
  if (typeof sessionKey !== 'string') return false
  const { open, sessionDatagram } = await import('@/shared/encryption')
  const { hkdf: data } = open(sessionDatagram, entry, await deviceVault(config).open(sessionKey))
  if (!data) return false
  const asked = { payload: { data, userId }, callerContext }
  return (await serviceRegistry.invoke(ServiceKey.DATABASE, DatabaseOperation.UNLOCK_PRIVATE_KEYS, asked)) === true
}

async function sealOnDevice({ config }: AppServices, hkdf: string) {
  const { createSymmetricKey, seal, sessionDatagram } = await import('@/shared/encryption')
  const key = createSymmetricKey()
  return { sessionKey: await deviceVault(config).seal(key), entry: seal(sessionDatagram, { hkdf }, key) }
}

async function sealInBrowser(hkdf: string) {
  const sessionKey = await createSessionEncryptionKey()
  const sealed = await crypto.subtle.encrypt('RSA-OAEP', sessionKey.publicKey, new TextEncoder().encode(hkdf))
  return { sessionKey, entry: btoa(JSON.stringify(new Uint8Array(sealed))) }
}

/** The browser lets a page use the private key, and never read it. */
function createSessionEncryptionKey(): Promise<CryptoKeyPair> {
  const algorithm = { name: 'RSA-OAEP', modulusLength: 2048, publicExponent: Uint8Array.of(1, 0, 1), hash: 'SHA-256' }
  return crypto.subtle.generateKey(algorithm, false, ['encrypt', 'decrypt'])
}

function sessionRows({ workers }: AppServices): RepositoryClient<SessionRow> {
  return new RepositoryClient<SessionRow>(workers.database, 'sessionData')
}
