import type { Node } from '@tiptap/pm/model'
import type { IndexedRecord } from '@/shared/bus/requests/utils'
import { EntityType } from '@/shared/constants'
import { videoWatchAddress } from '@/shared/pageHtml/patterns'
import type { ConversionContext } from '../ConversionContext'
import { withSlashes } from '../ConversionContext'
import { normalizeDocumentLink } from '../links/normalizeDocumentLink'
import { escapeAddress, escapeQuotes, escapeReferences } from './writeLink'
import { writeStoredElement } from './writeStoredElement'

export function writeImage(image: Node, context: ConversionContext): string {
  const spelling = context.spellings?.find(image)
  if (spelling) return spelling
  const { id, src, alt, title, width } = image.attrs as Record<string, string | number | null>
  const record = id ? context.storage.getById(context.vaultId, EntityType.IMAGE, String(id)) : null
  const target = record && targetOf(record, context)
  const address = target || normalizeFileAddress(String(src ?? ''), context.vaultFolder)
  // An image that is not known here may be on its way; its element keeps it.
  if (!address) return id ? writeStoredElement(image) : ''
  const text = escapeReferences(String(alt || (target && record?.name) || ''))
    .replaceAll('\n', ' ')
    .replace(/[[\]]/g, '\\$&')
  return `![${text}${width ? `|${width}` : ''}](${/[()<>&]/.test(address) ? escapeAddress(address) : address}${title ? ` "${escapeQuotes(String(title))}"` : ''})`
}

/** The shortest end of the file's path that finds it, or its address on the web. */
function targetOf(image: IndexedRecord, { storage, vaultId, vaultFolder, entity }: ConversionContext): string {
  if (!image.filepath || !/[\\/]/.test(image.filepath)) return image.remoteUri ?? ''
  const filepath = image.filepath.replace(/^file:\/\//, '')
  const shortest = withSlashes(storage.getLeastCommonPath(vaultId, EntityType.IMAGE, filepath), storage.sep)
  const path = withSlashes(filepath, storage.sep)
  const inVault = path.startsWith(vaultFolder) ? path.slice(vaultFolder.length) : path
  if (shortest.length <= inVault.length) return escapePath(shortest)
  // Another file's path ends in the same way as this whole one: only the way from the page tells them apart.
  return escapePath(entity.filepath ? pathBetween(withSlashes(entity.filepath, storage.sep), path) : inVault)
}

function pathBetween(page: string, file: string): string {
  const [from, to] = [page.split('/').slice(0, -1), file.split('/')]
  const away = from.findIndex((folder, at) => folder !== to[at])
  const shared = away < 0 ? from.length : away
  return [...from.slice(shared).map(() => '..'), ...to.slice(shared)].join('/')
}

/** The reader and other programs decode it; a blank or a bracket would end the target. */
function escapePath(path: string): string {
  return path.replace(
    /[%#?\s()<>"]/g,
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
