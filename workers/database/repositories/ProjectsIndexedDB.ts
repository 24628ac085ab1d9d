import { EntityType, SearchIndex } from '@/shared/constants'
import type { Folder } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { DatagramType } from '../sealing/FieldEncryption'

/** The folders of a vault, and its projects, which are folders too. */
export class ProjectsIndexedDB extends BaseIndexedDB<Folder> {
  override readonly tableName = 'projects'
  override shouldStoreLocally = true
  override entity = 'folder'
  override contentKey = 'name'
  override searchIndex = SearchIndex.PROJECT
  override parserIndex = EntityType.FOLDER
  override encryption = createFieldEncryption(this.context, DatagramType.FOLDER, ['name'])
}
