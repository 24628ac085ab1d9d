import type { AsyncEntry } from '@napi-rs/keyring'
import { runProgram } from '../runProgram'
import type { KeyRing } from '../secureStorage'

/** While the key ring is locked, both fail. */
export const linuxKeyRing: KeyRing = {
  async read() {
    const entry = await openEntry()
    const key = (await entry.getPassword()) ?? (await takeOverKey(entry))
    return key === null ? null : Buffer.from(key, 'base64')
  },

  async write(key) {
    await (await openEntry()).setPassword(key.toString('base64'))
  },
}

async function openEntry(): Promise<AsyncEntry> {
  // Loaded when first needed: it takes time that the start does not have.
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // Where there is no key ring, it would otherwise choose a store that a restart of the computer empties.
  return new AsyncEntry('velnor', 'secure-storage', { linux: { store: 'secret-service' } })
}

/** Earlier versions kept the key with `secret-tool`, where that was installed. */
async function takeOverKey(entry: AsyncEntry): Promise<string | null> {
  const attributes = ['application', 'velnor', 'purpose', 'secure-storage']
  const found = await runProgram('secret-tool', ['search', ...attributes]).catch(() => '')
  if (!found.trim()) return null
  const key = (await runProgram('secret-tool', ['lookup', ...attributes])).trim()
  await entry.setPassword(key)
  return key
}
