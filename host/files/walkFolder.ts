import type { Stats } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { isPassedOver } from './listFolder'

/**
 * All that lies below a folder, without what cannot be read. One thing is asked for after the other: many at once would keep
 * all other reading and writing waiting for a slow drive.
 */
export async function* walkFolder(folder: string): AsyncGenerator<[path: string, stats: Stats]> {
  const names = await readdir(folder).catch(() => [])
  for (const name of names) {
    const path = join(folder, name)
    const stats = isPassedOver(name) ? null : await lstat(path).catch(() => null)
    if (!stats) continue
    yield [path, stats]
    if (stats.isDirectory()) yield* walkFolder(path)
  }
}
