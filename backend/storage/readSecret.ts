import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Settings } from '../settings'

/** The secret from the settings, or one that is made at the first start and kept beside the database. */
export function readSecret({ secret, data }: Settings): string {
  if (secret) return secret
  const file = join(data, 'secret')
  if (!existsSync(file)) writeFileSync(file, randomBytes(32).toString('base64'), { mode: 0o600, flush: true })
  return readFileSync(file, 'utf8').trim()
}
