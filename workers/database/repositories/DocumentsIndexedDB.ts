import { AssistantIndex, EntityType, SearchIndex } from '@/shared/constants'
import type { ChangeRecord, StoredDocument, Vault } from '@/shared/records'
import { pagePathBase, type VaultFileWrite } from '@/shared/vaultFolder'
import { BaseIndexedDB, type Fields } from '../base/BaseIndexedDB'
import { DeviceEntityWriter } from '../device/DeviceEntityWriter'
import { EntityDeviceIO } from '../device/EntityDeviceIO'
import { HtmlParser } from '../device/parsers'
import { createFieldEncryption } from '../sealing/createFieldEncryption'
import { DatagramType } from '../sealing/FieldEncryption'

const sealedFields = ['content', 'title', 'start', 'end', 'mdContent', 'clip']

/** The pages of a vault. */
export class DocumentsIndexedDB extends BaseIndexedDB<StoredDocument> {
  override readonly tableName = 'documents'
  override shouldStoreLocally = true
  override entity = 'document'
  override contentKey = 'content'
  override searchIndex = SearchIndex.DOCUMENT
  override vectorIndex = AssistantIndex.DOCUMENT
  override parserIndex = EntityType.DOCUMENT
  override parser = new HtmlParser(this.context)
  override writer = new DeviceEntityWriter(new EntityDeviceIO(this.context), {
    serialize: (page: StoredDocument) => this.createDeviceWriteMeta(page),
  })
  override encryption = createFieldEncryption(this.context, DatagramType.DOCUMENT, sealedFields)

  /** A page keeps its path until its title or its place changes. */
  override async createFilepathBase(
    stored: StoredDocument | null,
    page: Fields<StoredDocument>,
    writeToDevice: boolean,
    vault: Vault,
  ): Promise<string | null> {
    const merged = { ...stored, ...page }
    const isMoved = 'title' in page || 'projectId' in page || 'archived' in page
    const isPlaced = 'title' in merged && 'projectId' in merged
    if (!writeToDevice || (!merged.archived && !isMoved && isPlaced)) return merged.filepath ?? null

    const { $config, $deviceService } = this.context
    const folder = merged.projectId ? await $deviceService.Projects.table(vault.id).get(merged.projectId) : null
    return pagePathBase(merged, folder?.filepath, { vaultPath: vault.filepath ?? '', sep: $config.sep })
  }

  /** The page's own keys are always sent, null where unset: what the page has dropped must leave the file too. */
  override createDeviceWriteMeta(page: StoredDocument): VaultFileWrite {
    const file = super.createDeviceWriteMeta(page)
    const { start, end, pinned, pinOrder, pageStatus, icon, properties, template } = page
    const own = {
      start: start ?? null,
      end: (start && end) ?? null,
      pinned: pinned || null,
      pinOrder: (pinned && pinOrder) || null,
      pageStatus: pageStatus ?? null,
      icon: icon ?? null,
      properties: properties ?? null,
      template: template || null,
    }
    return { ...file, metadata: { ...file.metadata, ...own } }
  }

  override async subprocessLocalChanges(vaultId: string, change: ChangeRecord<StoredDocument>): Promise<void> {
    await this.context.$deviceService.Versions.createVersionFromChange(vaultId, change)
  }
}
