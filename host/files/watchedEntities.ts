import type { Stats } from 'node:fs'
import { basename, extname } from 'node:path'
import { FileType } from '@/shared/constants'
import { resolveFileType, type WatchedEntity } from '@/shared/vaultFolder'

/** These are no folders of the user's, though some hold pages. */
const blacklist = ['.DS_Store', '.git', '.obsidian', '.trash', '.tasks', '.events', 'My Day']

const files: Partial<Record<FileType, WatchedEntity>> = {
  [FileType.MARKDOWN]: 'document',
  [FileType.ATTACHMENT]: 'attachment',
  [FileType.CONFIG]: 'config',
}

/** What changes of a file or folder are about; nothing for those that the application has no use for. */
export function watchedEntityOf(path: string, stats: Stats): WatchedEntity | undefined {
  if (stats.isFile()) return watchedFileOf(path)
  return stats.isDirectory() && !blacklist.includes(basename(path)) ? 'folder' : undefined
}

export function watchedFileOf(path: string): WatchedEntity | undefined {
  return files[resolveFileType(extname(path))]
}
