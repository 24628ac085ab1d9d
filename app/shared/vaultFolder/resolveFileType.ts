import { FileType } from '../constants'

const attachments = ['jpg', 'jpeg', 'png', 'gif', 'bmp', 'webp', 'mp4', 'avi', 'mkv', 'mov', 'mp3', 'wav']
const configurations = ['json', 'yaml', 'yml']

/** By the extension, with or without its dot, letter for letter. */
export function resolveFileType(extension: string): FileType {
  const name = extension.replace('.', '')
  if (name === 'md') return FileType.MARKDOWN
  if (attachments.includes(name)) return FileType.ATTACHMENT
  if (configurations.includes(name)) return FileType.CONFIG
  return FileType.UNSUPPORTED
}
