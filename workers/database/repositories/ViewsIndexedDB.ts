import { defaultViews } from '@/shared/builtInViews'
import { SearchIndex } from '@/shared/constants'
import { DatagramType } from '@/shared/encryption/DatagramType'
import type { View } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'
import { createFieldEncryption } from '../sealing/createFieldEncryption'

export class ViewsIndexedDB extends BaseIndexedDB<View> {
  override readonly tableName = 'views'
  override readonly essentialFields = ['name', 'type']
  override entity = 'view'
  override searchIndex = SearchIndex.VIEW
  override encryption = createFieldEncryption(this.context, DatagramType.VIEW)

  defaultViews(): View[] {
    return defaultViews()
  }

  /** The built-in views are found too, though they are stored only once they have been changed. */
  override async initialIndex(vaultId: string): Promise<void> {
    if (!this.vault(vaultId)) return
    const stored = await this.list(vaultId)
    const types = new Set(stored.map(({ type }) => type))
    const notStored = this.defaultViews().filter(({ type }) => !types.has(type))
    const entity = [...notStored.map(view => ({ ...view, vaultId })), ...stored]
    this.context.emit('searchService', 'search initial index', { index: this.searchIndex, entity })
  }
}
