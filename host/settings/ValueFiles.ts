import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { scopedLogger } from '../log/scopedLogger'

const log = scopedLogger('settings')

/** Keeps values that are too large for the settings, each in its own file. The application can do without them. */
export class ValueFiles {
  constructor(private readonly folder: string) {}

  get(key: string): unknown {
    try {
      return JSON.parse(readFileSync(this.pathOf(key), 'utf8')) as unknown
    } catch {
      return null
    }
  }

  set(key: string, value: unknown): void {
    const path = this.pathOf(key)
    try {
      if (value === null) return rmSync(path, { force: true })
      mkdirSync(this.folder, { recursive: true })
      writeFileSync(`${path}.new`, JSON.stringify(value), { mode: 0o600 })
      renameSync(`${path}.new`, path)
    } catch (error) {
      log.error('Write', error)
    }
  }

  private pathOf(key: string): string {
    return join(this.folder, `${encodeURIComponent(key)}.json`)
  }
}
