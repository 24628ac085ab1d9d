import { mkdir, mkdtemp, rm, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import sanitize from 'sanitize-filename'
import type { DroppedFile } from '../../bridge/HostBridge'
import type { Host } from '../Host'

/**
 * A browser does not tell where a dropped file lies, only what is in it. So the page sends the bytes, and they are kept
 * in a temporary folder from which they can be imported.
 */
export function registerDroppedFiles(
  host: Pick<Host, 'requests' | 'beforeQuit'>,
  allowReading: (path: string) => void,
): void {
  const folders: string[] = []

  host.requests.register('system:keepDroppedFiles', async files => {
    const folder = await mkdtemp(join(tmpdir(), 'velnor-dropped-'))
    folders.push(folder)
    allowReading(folder)
    return writeDroppedFiles(folder, files)
  })
  host.beforeQuit(async () => {
    await Promise.all(folders.map(folder => rm(folder, { recursive: true, force: true })))
  })
}

/** Answers the paths of the files and folders that lay at the top. */
export async function writeDroppedFiles(folder: string, files: readonly DroppedFile[]): Promise<string[]> {
  const topNames = new Set<string>()
  for (const { path, data, modifiedAt } of files) {
    const names = path
      .split('/')
      .map(name => (process.platform === 'win32' ? sanitize(name) : name))
      .filter(name => !['', '.', '..'].includes(name))
    if (!names[0]) continue
    const file = join(folder, ...names)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, data)
    if (modifiedAt) await utimes(file, modifiedAt / 1000, modifiedAt / 1000)
    topNames.add(names[0])
  }
  return [...topNames].map(name => join(folder, name))
}
