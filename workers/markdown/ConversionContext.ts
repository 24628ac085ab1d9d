import type { Node } from '@tiptap/pm/model'
import type { ConvertedRecord, IndexedRecord } from '@/shared/bus/requests/utils'
import { findCloudPicture } from '@/shared/cloud/cloudPictures'
import { EntityType } from '@/shared/constants'
import type { EntityStorage } from './entityIndex/EntityStorage'
import type { LinkDefinitions } from './reader/inline/lexInline'
import type { Spellings } from './source/Spellings'

/** What one conversion knows beside the text. Each has its own, so conversions can run in between each other. */
export interface ConversionContext {
  storage: EntityStorage
  vaultId: string
  /** The vault's folder with "/" between and after its folders; empty for a vault without one. */
  vaultFolder: string
  /** The page that is converted. Its links and images are looked up from where its file lies. */
  entity: ConvertedRecord
  /**
   * What the page shows of images that are still to come from another device. Another program can have brought their files
   * already, and that of the page, which names them.
   */
  awaitedImages?: readonly Node[]
  /** How the text names the pictures that it shows. */
  addresses?: Map<Node, string>
  /** Lines of the text such as `[p]: Plan.md`, to which links refer: `[my plan][p]`. */
  definitions?: LinkDefinitions
  /**
   * Given while a changed page is written into the text of its file. Links are then read as other programs do: they
   * lead only to where pages and images are now, not to where they were.
   */
  spellings?: Spellings
  /** Records to which the links are being corrected. */
  followed?: ReadonlySet<string>
  /** How many more blocks are read of a file. See `takeRoom`. */
  room?: { blocks: number }
  report: (error: Error) => void
}

export function createConversionContext(
  storage: EntityStorage,
  vaultId: string,
  entity: ConvertedRecord,
  report: ConversionContext['report'],
): ConversionContext {
  const folder = withSlashes(storage.getById(vaultId, EntityType.VAULT, vaultId)?.filepath ?? '', storage.sep)
  return { storage, vaultId, vaultFolder: folder && !folder.endsWith('/') ? `${folder}/` : folder, entity, report }
}

export function listAwaitedImages(page: Node, context: ConversionContext): Node[] {
  const awaited: Node[] = []
  page.descendants(node => {
    if (node.type.name === 'imageComponent' && node.attrs.id && isAwaited(node, context)) awaited.push(node)
  })
  return awaited
}

export function isAwaited({ attrs }: Node, context: ConversionContext): boolean {
  const image = context.storage.getById(context.vaultId, EntityType.IMAGE, String(attrs.id))
  return image === null || awaitsFile(image)
}

/**
 * The cloud has it already. The file of its page can name only its file, since no other program opens the cloud's. A device
 * without a folder writes that text, too, for those that have one.
 */
export function awaitsFile({ filepath, remoteUri }: IndexedRecord): boolean {
  return !filepath && findCloudPicture(remoteUri ?? '') !== null
}

/** Only on Windows is a backslash a separator; elsewhere it may stand in a file's name. */
export function withSlashes(path: string, sep: string): string {
  return sep === '\\' ? path.replaceAll('\\', '/') : path
}
