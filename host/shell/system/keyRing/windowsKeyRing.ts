import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { runPowerShell } from '../runProgram'
import type { KeyRing } from '../secureStorage'

/** The system seals the key for this user; the sealed key lies in the profile. */
export function windowsKeyRing(profile: string): KeyRing {
  const path = join(profile, 'secure-storage.key')

  return {
    async read() {
      const sealed = await readFile(path, 'utf8').catch((error: NodeJS.ErrnoException) => {
        if (error.code === 'ENOENT') return null
        throw error
      })
      return sealed === null ? null : Buffer.from(await convert('Unprotect', sealed), 'base64')
    },
    async write(key) {
      await writeFile(path, await convert('Protect', key.toString('base64')))
    },
  }
}

function convert(direction: 'Protect' | 'Unprotect', base64: string): Promise<string> {
  return runPowerShell(
    `Add-Type -AssemblyName System.Security;
    $bytes = [Security.Cryptography.ProtectedData]::${direction}([Convert]::FromBase64String($in), $null, 'CurrentUser');
    [Convert]::ToBase64String($bytes)`,
    base64,
  )
}
