import { isEqual } from 'lodash-es'
import { DatagramType } from '@/shared/encryption/DatagramType'
import { ChangeType, type ChangeRecord, type StoredDocument, type Version } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'
import { createFieldEncryption } from '../sealing/createFieldEncryption'

const MOST_VERSIONS = 30
const PAUSE = 30 * 60_000
/** Of those that came sooner after the last one. */
const MOST_BETWEEN = 10
const keptFields = ['content', 'title', 'pageStatus', 'icon']

/** Saved states of pages: made from time to time while a page is edited, and by hand. */
export class VersionsIndexedDB extends BaseIndexedDB<Version> {
  override readonly tableName = 'versions'
  override entity = 'version'
  override encryption = createFieldEncryption(this.context, DatagramType.VERSION)
  private readonly authorId = this.context.$config.profileId ?? this.clientId
  /** When a page got its last version, by its id: most changes of a page come too soon after it to look further. */
  private readonly lastVersions = new Map<string, number>()
  /** The markdown of pages as it was last written here; empty when a version has it. */
  private readonly written = new Map<string, string>()

  /** The window asks for versions when someone wants to see them. */
  override initialize(): Promise<void> {
    return Promise.resolve()
  }

  /** Keeps the page as it was before a change of what a version holds. */
  async createVersionFromChange(vaultId: string, change: ChangeRecord<StoredDocument>): Promise<void> {
    const page = change.oldObj ?? change.obj
    const isChanged = keptFields.some(field => field in (change.mods ?? {}))
    if (change.type !== ChangeType.UPDATE || !isChanged || !page) return
    const isLastCopy = this.isLastCopy(change)
    if (isLastCopy || !this.isTooSoon(page.id)) {
      await this.addVersion(vaultId, this.createVersion(vaultId, page), isLastCopy)
    }
  }

  createVersion(vaultId: string, page: Pick<StoredDocument, 'id' | keyof Version['content']>): Version {
    const { id: entityId, content, title, pageStatus, icon } = page
    const now = new Date().toISOString()
    return {
      id: crypto.randomUUID(),
      entityId,
      entityType: 'document',
      clientId: this.authorId,
      vaultId,
      content: { content, title, pageStatus, icon },
      createdAt: now,
      updatedAt: now,
    }
  }

  /**
   * One after another for each page: two changes at once would both find the last version old enough. One that `isLastCopy`
   * comes at any time.
   */
  addVersion(vaultId: string, version: Version, isLastCopy = false): Promise<void> {
    return this.writes.inTurn(vaultId, [version.entityId], async () => {
      const versions = await this.listOwn(vaultId, version.entityId)
      const [newest] = versions
      if (newest) this.lastVersions.set(version.entityId, Date.parse(newest.createdAt))
      const isKept = isLastCopy && versions.some(({ content }) => isEqual(content, version.content))
      if (isKept || (!isLastCopy && this.isTooSoon(version.entityId))) return

      const options = { clientId: this.clientId, postprocess: false, writeToDevice: false }
      await this.save(vaultId, version, options)
      this.lastVersions.set(version.entityId, Date.parse(version.createdAt))
      const surplus = findSurplus(versions)
      if (surplus) await this.delete(vaultId, surplus, options)
    })
  }

  /** Another program has replaced lines in a page's file that were written here: they are nowhere else. */
  private isLastCopy({ key, source, mods, obj, oldObj }: ChangeRecord<StoredDocument>): boolean {
    if (!('content' in (mods ?? {}))) return false
    if (source !== 'device') {
      this.written.set(key, obj?.mdContent ?? '')
      return false
    }
    const [before, after] = [oldObj, obj].map(page => new Set(linesOf(page?.mdContent)))
    const own = linesOf(this.written.get(key) ?? oldObj?.mdContent)
    const isLastCopy = own.some(line => before?.has(line) && !after?.has(line))
    if (isLastCopy) this.written.set(key, '')
    return isLastCopy
  }

  private isTooSoon(pageId: string): boolean {
    return (this.lastVersions.get(pageId) ?? -Infinity) + PAUSE >= Date.now()
  }

  /** Newest first. Versions of other devices, and those made by hand, follow their own rules. */
  private async listOwn(vaultId: string, entityId: string): Promise<Version[]> {
    const versions = await this.open(vaultId, await this.table(vaultId).listByIndex('entityId', [entityId]))
    return versions
      .filter(({ clientId }) => clientId === this.authorId)
      .sort((a, b) => b.createdAt.localeCompare(a.createdAt))
  }
}

/** The oldest goes. What was kept of one busy day does not take the place of a whole month. */
function findSurplus(versions: readonly Version[]): Version | undefined {
  if (versions.length < MOST_VERSIONS) return undefined
  const between = versions.filter(({ createdAt }, at) => {
    const former = versions[at + 1]
    return former && Date.parse(createdAt) - Date.parse(former.createdAt) <= PAUSE
  })
  return between.length > MOST_BETWEEN ? between.at(-1) : versions.at(-1)
}

function linesOf(markdown = ''): string[] {
  return markdown.split('\n').flatMap(line => line.trim() || [])
}
