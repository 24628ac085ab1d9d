import type { Node } from '@tiptap/pm/model'
import { compact, uniq } from 'lodash-es'
import type { IndexedRecord } from '@/shared/bus/requests/utils'
import { EntityType } from '@/shared/constants'
import { findWrittenReferences, videoWatchAddress } from '@/shared/pageHtml/patterns'
import { lastSegment } from '@/shared/vaultFolder/paths'
import type { ConversionContext } from '../ConversionContext'
import { awaitsFile, withSlashes } from '../ConversionContext'
import { escapePath, pathBetween } from '@/shared/vaultFolder/addresses'
import { normalizeDocumentLink } from '../links/normalizeDocumentLink'
import { decodeAddress } from '../links/resolveImage'
import { escapeAddress, escapeQuotes, escapeReferences } from './writeLink'
import { writeStoredElement } from './writeStoredElement'

export function writeImage(image: Node, context: ConversionContext): string {
  const spelling = context.spellings?.find(image)
  if (spelling) return spelling
  const named = nameImage(image, context)
  // An image that is not known here may still come from another device. Until then its element keeps the id.
  if (!named) return image.attrs.id ? findSpellingThere(image, context) || writeStoredElement(image) : ''
  const { src, alt, title, width } = named
  const text = escapeReferences(alt).replaceAll('\n', ' ').replace(/[[\]]/g, '\\$&')
  return `![${text}${width ? `|${width}` : ''}](${/[()<>&]/.test(src) ? escapeAddress(src) : src}${title ? ` "${escapeQuotes(title)}"` : ''})`
}

/** An image as files name it. */
interface NamedImage {
  src: string
  alt: string
  title: string | null
  width: number | null
}

/** Null for an image without an address, such as one that is not known here. */
export function nameImage({ attrs }: Node, context: ConversionContext): NamedImage | null {
  const { id, src, alt, title, width } = attrs as Record<string, string | null> & { width: number | null }
  const record = id ? context.storage.getById(context.vaultId, EntityType.IMAGE, id) : null
  const target = record && targetOf(record, context)
  const address = target || normalizeFileAddress(src ?? '', context.vaultFolder)
  if (!address) return null
  return { src: address, alt: alt || (target && record?.name) || '', title: title ?? null, width }
}

/** The path from the page to the image, such as "../img/bay.png", or the image's address on the web. */
function targetOf(image: IndexedRecord, context: ConversionContext): string {
  const { storage, vaultFolder, entity } = context
  if (awaitsFile(image)) return ''
  if (!image.filepath || !/[\\/]/.test(image.filepath)) return image.remoteUri ?? ''
  const path = withSlashes(image.filepath.replace(/^file:\/\//, ''), storage.sep)
  const page = withSlashes(entity.filepath ?? '', storage.sep) || vaultFolder
  return escapePath(page ? pathBetween(page, path) : path)
}

/**
 * How the file of the page names an image on the device from which that is still to come. Another program may mirror the
 * folders of both, and the files should say the same.
 */
function findSpellingThere({ attrs }: Node, { entity }: ConversionContext): string {
  const spellings = compact([entity.mdContent, ...(entity.joinedTexts ?? [])]).flatMap(text =>
    findWrittenReferences(text).flatMap(({ isPicture, by, target, words = '', from, to }) => {
      const alt = words.replace(/\|\d+$/, '') || lastSegment(decodeAddress(target), '/')
      return isPicture && by === 'address' && !/^\w+:/.test(target) && alt === attrs.alt ? text.slice(from, to) : []
    }),
  )
  const [spelling = '', ...others] = uniq(spellings)
  return others.length === 0 ? spelling : ''
}

function normalizeFileAddress(src: string, vaultFolder: string): string {
  return src.startsWith('file://') ? normalizeDocumentLink(vaultFolder, src.slice(7).replaceAll('\\', '/')) : src
}

/** The reader makes a video of an image whose address is one. */
export function writeVideo(video: Node): string {
  const address = addressOfVideo(video)
  return address ? `![${address}](${address})` : ''
}

export function addressOfVideo({ attrs }: Node): string {
  const { src, start } = attrs as { src: string; start: number | null }
  const address = src && videoWatchAddress(src)
  return address && start ? `${address}&t=${start}` : address
}
