import { EntityType } from '@/shared/constants'
import type { Image } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { DatagramType } from '../sealing/FieldEncryption'

/** The images and attachments of pages. Their bytes have a table of their own. */
export class ImagesIndexedDB extends BaseIndexedDB<Image> {
  override readonly tableName = 'images'
  override shouldStoreLocally = true
  override entity = 'image'
  override contentKey = ''
  override parserIndex = EntityType.IMAGE
  override encryption = createFieldEncryption(this.context, DatagramType.IMAGE_OBJECT, ['name'])
}
