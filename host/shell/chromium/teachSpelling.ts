import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Puts words into the browser's own dictionary before its first start; from then on the person keeps it. */
export function teachSpelling(browserFolder: string, words: string[]): void {
  const folder = join(browserFolder, 'Default')
  const file = join(folder, 'Custom Dictionary.txt')
  if (existsSync(file)) return

  const text = words.toSorted().join('\n')
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, `${text}\nchecksum_v1 = ${createHash('md5').update(text).digest('hex')}`)
}
