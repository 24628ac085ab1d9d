import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isMatch } from 'lodash-es'
import { scopedLogger } from '../../log/scopedLogger'

const log = scopedLogger('browser')

/**
 * Keeps the browser from offering to save passwords and passphrases, which it would write to the disk where everybody
 * can read them. To be called while it is not running.
 */
export function keepNoPasswords(browserFolder: string): void {
  const folder = join(browserFolder, 'Default')
  const file = join(folder, 'Preferences')
  try {
    const preferences = existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as object) : {}
    const wanted = { credentials_enable_service: false }
    if (isMatch(preferences, wanted)) return
    mkdirSync(folder, { recursive: true })
    writeFileSync(file, JSON.stringify({ ...preferences, ...wanted }))
  } catch (error) {
    log.error('Switch off saved passwords', error)
  }
}
