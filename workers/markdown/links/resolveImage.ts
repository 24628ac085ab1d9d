import type { IndexedRecord } from '@/shared/bus/requests/utils'
import { findCloudPicture } from '@/shared/cloud/cloudPictures'
import { EntityType } from '@/shared/constants'
import { findMeantPicture, pickNearest, resolveWikilink } from '@/shared/pageHtml/patterns'
import { createFileId } from '@/shared/vaultFolder/fileIds'
import { folderOf, lastSegment } from '@/shared/vaultFolder/paths'
import type { ConversionContext } from '../ConversionContext'
import { withSlashes } from '../ConversionContext'
import { findLinkedRecord } from './findLinkedRecord'

/**
 * What `![](target)` shows: an image of the vault, a page, or nothing that is known here. `oc` is what follows the
 * page's name, such as "#Goals".
 */
export type ImageTarget = { image: IndexedRecord } | { page: IndexedRecord; oc: string | undefined } | null

/** `newId` is for an image file that has no record yet. */
export function resolveImageLink(target: string, context: ConversionContext, newId?: string): ImageTarget {
  const { storage, vaultId } = context
  const cloudPicture = findCloudPicture(target)
  const known = cloudPicture && storage.getById(vaultId, EntityType.IMAGE, cloudPicture.id)
  if (known) return { image: known }
  const address = decodeAddress(target)
  if (/^https?:\/\//.test(address)) {
    // The record may have the address with "%20" or with a blank.
    const [image] = [target, address].flatMap(form => storage.getByIndex(vaultId, EntityType.IMAGE, form, false))
    return image ? { image } : resolvePageEmbed(address, context)
  }
  return resolveDeviceImage(address, context, newId)
}

/**
 * The image at this path from the page. If there is none, the nearest whose path ends so, wherever it is in the vault and
 * whether or not a page shows it already.
 */
function resolveDeviceImage(path: string, context: ConversionContext, newId?: string): ImageTarget {
  const { storage, vaultId } = context
  const besidePage = pathFromPage(path, context)
  const known = storage.getByFilepath(vaultId, EntityType.IMAGE, besidePage)
  if (known && (!context.spellings || known.filepath === besidePage)) return { image: known }

  const media = storage.getByFilepath(vaultId, EntityType.DEVICE_MEDIA, besidePage)
  const pathEnd = path.replace(/^(?:\.\.?\/)+/, '')
  const endsSo = (filepath: string) =>
    `/${withSlashes(filepath, storage.sep)}`.endsWith(`/${pathEnd.replace(/^\//, '')}`)
  const isThere = ({ filepath }: IndexedRecord) => !context.spellings || endsSo(filepath ?? '')
  const images = storage.getByIndex(vaultId, EntityType.IMAGE, media?.filepath ?? pathEnd).filter(isThere)
  // One that is still to come will lie there. That another folder has an image of its name tells nothing.
  if (images.length && newId && !media) return null

  const mediaFiles = media ? [media] : storage.getByIndex(vaultId, EntityType.DEVICE_MEDIA, pathEnd)
  const hasRecord = ({ filepath }: IndexedRecord) =>
    storage.getByIndex(vaultId, EntityType.IMAGE, filepath ?? '').length > 0
  const newFiles = mediaFiles.filter(file => !hasRecord(file))
  if (images.length + newFiles.length === 0) return resolvePageEmbed(path, context)
  const found = [...images, ...newFiles]
  // Those that have left such a path are found there, too.
  const meant =
    findMeantPicture(path, found, context.entity, context.vaultFolder) ?? pickNearest(found, context.entity)!
  return { image: newFiles.includes(meant) ? createImageForMedia(meant, context, newId) : meant }
}

function resolvePageEmbed(target: string, context: ConversionContext): ImageTarget {
  for (const { link, oc } of resolveWikilink(target)) {
    const linked = findLinkedRecord(link, context)
    if (linked?.kind === EntityType.DOCUMENT) return { page: linked.record, oc }
  }
  return null
}

/** A media file gets an image record when a page first shows it. The record is stored with that page. */
function createImageForMedia(media: IndexedRecord, context: ConversionContext, id = createFileId()): IndexedRecord {
  const { storage, vaultId, entity } = context
  const sep = storage.sep === '\\' ? '\\' : '/'
  const filepath = media.filepath ?? ''
  const name = lastSegment(filepath, sep)
  const folder = storage.getByFilepath(vaultId, EntityType.FOLDER, folderOf(filepath, sep))
  const image: IndexedRecord = {
    id,
    entityType: 'documents',
    entityId: typeof entity.metadata?.id === 'string' ? entity.metadata.id : (entity.id ?? ''),
    vaultId,
    name,
    ext: name.slice(name.lastIndexOf('.') + 1),
    isOnDisk: true,
    // The file of an image that comes from another device has the time of that.
    ...(media.updatedAt ? { createdAt: media.updatedAt, updatedAt: media.updatedAt } : {}),
    filepath,
    size: media.size,
    folderId: folder?.id ?? null,
  }
  storage.save(vaultId, EntityType.IMAGE, image)
  storage.set(vaultId, EntityType.IMAGE, image)
  return image
}

/** Where the file lies that a page names so. */
export function pathFromPage(path: string, { storage, vaultFolder, entity }: ConversionContext): string {
  if (path.startsWith('/')) return (vaultFolder + path.slice(1)).replaceAll('/', storage.sep)
  const segments = withSlashes(entity.filepath ?? '', storage.sep)
    .split('/')
    .slice(0, -1)
  for (const segment of path.split('/')) {
    if (segment === '..') segments.pop()
    else if (segment !== '.') segments.push(segment)
  }
  return segments.join(storage.sep)
}

/** In "100%.png" the "%" escapes nothing and belongs to the name. */
export function decodeAddress(address: string): string {
  try {
    return decodeURIComponent(address)
  } catch {
    return address
  }
}
