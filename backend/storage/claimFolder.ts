import { chmodSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'
import { DataFolderError } from './DataFolderError'

const ownFiles = /^(?:velnor\.sqlite.*|lock.*|secret|mail)$/

/**
 * Makes the folder private, and takes it for this process alone, since two backends on one database would give the same
 * revisions to different records. The system lifts the lock however the process ends.
 */
export function claimFolder(folder: string): Database.Database {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const names = readdirSync(folder)
  // A folder that also holds other things may have other users, so only our own files become private.
  if (names.every(name => ownFiles.test(name))) chmodSync(folder, 0o700)
  for (const name of names.filter(name => name.startsWith('velnor.sqlite'))) chmodSync(join(folder, name), 0o600)

  const lock = new Database(join(folder, 'lock'))
  try {
    lock.exec('BEGIN EXCLUSIVE')
    return lock
  } catch (cause) {
    lock.close()
    if ((cause as { code?: string }).code !== 'SQLITE_BUSY') throw cause
    throw new DataFolderError(
      `Another backend already runs on ${folder}. Stop it first, or name another folder with --data.`,
      { cause },
    )
  }
}
