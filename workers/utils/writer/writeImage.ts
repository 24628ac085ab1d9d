import type { Node } from '@tiptap/pm/model'
import type { IndexedRecord } from '@/shared/bus/requests/utils'
import { EntityType } from '@/shared/constants'
import { videoWatchAddress } from '@/shared/pageHtml/patterns'
import type { ConversionContext } from '../ConversionContext'
import { withSlashes } from '../ConversionContext'
import { normalizeDocumentLink } from '../links/normalizeDocumentLink'
import { escapeQuotes } from './writeLink'
import { writeStoredElement } from './writeStoredElement'

export function writeImage(image: Node, context: ConversionContext): string {
  const { id, src, alt, title, width } = image.attrs as Record<string, string | number | null>
  const record = id ? context.storage.getById(context.vaultId, EntityType.IMAGE, String(id)) : null
  const target = record && targetOf(record, context)
  const address = target || normalizeFileAddress(String(src ?? ''), context.vaultFolder)
  // An image that is not known here may be on its way; its element keeps it.
  if (!address) return id ? writeStoredElement(image) : ''
  const text = String(alt || (target && record?.name) || '').replace(/[[\]\n]/g, ' ')
  return `![${text}${width ? `|${width}` : ''}](${address}${title ? ` "${escapeQuotes(String(title))}"` : ''})`
}

/** The shortest end of the file's path that finds it, or its address on the web. */
function targetOf(image: IndexedRecord, { storage, vaultId, vaultFolder }: ConversionContext): string {
  if (!image.filepath || !/[\\/]/.test(image.filepath)) return image.remoteUri ?? ''
  const filepath = image.filepath.replace(/^file:\/\//, '')
  const shortest = storage.getLeastCommonPath(vaultId, EntityType.IMAGE, filepath)
  const path = withSlashes(shortest, storage.sep)
  return escapePath(path.startsWith(vaultFolder) ? path.slice(vaultFolder.length) : path)
}

/** The reader and other programs decode it; a blank or a bracket would end the target. */
function escapePath(path: string): string {
  return path.replace(
    /[%\s()<>"]/g,
    character => `%${character.charCodeAt(0).toString(16).padStart(2, '0').toUpperCase()}`,
  )
}

function normalizeFileAddress(src: string, vaultFolder: string): string {
  return src.startsWith('file://') ? normalizeDocumentLink(vaultFolder, src.slice(7).replaceAll('\\', '/')) : src
}

/** The reader makes a video of an image whose address is one. */
export function writeVideo(video: Node): string {
  const { src, start } = video.attrs as { src: string; start: number | null }
  const address = videoWatchAddress(src)
  const moment = start ? `${address}&t=${start}` : address
  return src ? `![${moment}](${moment})` : ''
}
