import { FileType } from '../constants'

const images = ['jpg', 'jpeg', 'png', 'gif', 'bmp', 'webp', 'svg', 'avif']
const recordings = ['mp4', 'avi', 'mkv', 'mov', 'mp3', 'wav']
const configurations = ['json', 'yaml', 'yml']

/** By the extension, with or without its dot, letter for letter; but cameras write theirs in capitals, and old disks. */
export function resolveFileType(extension: string): FileType {
  const name = extension.replace('.', '')
  if (/^(?:md|markdown)$/i.test(name)) return FileType.MARKDOWN
  if (images.includes(name.toLowerCase()) || recordings.includes(name)) return FileType.ATTACHMENT
  if (configurations.includes(name)) return FileType.CONFIG
  return FileType.UNSUPPORTED
}

/** The files of pages that others make can end otherwise than ours. */
export function withoutPageEnding(path: string): string {
  return path.replace(/\.(?:md|markdown)$/i, '')
}
