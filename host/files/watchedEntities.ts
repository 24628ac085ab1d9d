import type { Stats } from 'node:fs'
import { basename, extname } from 'node:path'
import { FileType } from '@/shared/constants'
import { isShownFolder, resolveFileType, type WatchedEntity } from '@/shared/vaultFolder'

const files: Partial<Record<FileType, WatchedEntity>> = {
  [FileType.MARKDOWN]: 'document',
  [FileType.ATTACHMENT]: 'attachment',
  [FileType.CONFIG]: 'config',
}

/** What changes of a file or folder are about; nothing for those that the application has no use for. */
export function watchedEntityOf(path: string, stats: Stats): WatchedEntity | undefined {
  if (stats.isFile()) return watchedFileOf(path)
  return stats.isDirectory() && isShownFolder(basename(path)) ? 'folder' : undefined
}

export function watchedFileOf(path: string): WatchedEntity | undefined {
  return files[resolveFileType(extname(path))]
}
