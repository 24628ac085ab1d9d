import { isEqual, minBy } from 'lodash-es'
import { DatagramType } from '@/shared/encryption/DatagramType'
import { ChangeType, type ChangeRecord, type StoredDocument, type Version } from '@/shared/records'
import { BaseIndexedDB } from '../base/BaseIndexedDB'
import { linesOf } from '../base/isAlike'
import { createFieldEncryption } from '../sealing/createFieldEncryption'

const PAUSE = 30 * 60_000
/** Versions of one page that came at least a pause after the one before. */
const MOST_VERSIONS = 30
/** Versions that came sooner, because a text would have been lost otherwise. */
const MOST_BETWEEN = 10
/** Pages of which it is remembered what was written last. */
const MOST_WRITTEN = 200
const keptFields = ['content', 'title', 'pageStatus', 'icon']

/** Saved states of pages: made from time to time while a page is edited, and by hand. */
export class VersionsIndexedDB extends BaseIndexedDB<Version> {
  override readonly tableName = 'versions'
  override entity = 'version'
  override encryption = createFieldEncryption(this.context, DatagramType.VERSION)
  private readonly authorId = this.context.$config.profileId ?? this.clientId
  /** When each page got its last version. Most changes come too soon after that, and then no version has to be read. */
  private readonly lastVersions = new Map<string, number>()
  /** Pages as they were written here last, or before another program removed their files. Null when a version has that. */
  private readonly written = new Map<string, StoredDocument | null>()

  /** Nothing is loaded at the start: the window asks for versions when somebody wants to see them. */
  override initialize(): Promise<void> {
    return Promise.resolve()
  }

  /** Keeps the page as it was before the change, if the change concerns anything that a version holds. */
  async createVersionFromChange(vaultId: string, change: ChangeRecord<StoredDocument>): Promise<void> {
    const { type, source, mods } = change
    const page = change.oldObj ?? change.obj
    if (type === ChangeType.DELETE && source === 'device' && page && !this.written.has(page.id))
      this.note(page.id, page)
    const isChanged = keptFields.some(field => field in (mods ?? {}))
    if (type !== ChangeType.UPDATE || !isChanged || !page || this.isTooSoon(page.id)) return
    await this.addVersion(vaultId, this.createVersion(vaultId, page))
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
   * Adds a version if the last one is old enough. A last copy of some text (`keepLost`) is added at any time, unless
   * another version has the same content. Versions of one page are added one after another, since two at once would
   * both find the last one old enough.
   */
  addVersion(vaultId: string, version: Version, isLastCopy = false): Promise<void> {
    return this.writes.inTurn(vaultId, [version.entityId], async () => {
      const versions = await this.listOwn(vaultId, version.entityId)
      const [newest] = versions
      if (newest) this.lastVersions.set(version.entityId, Date.parse(newest.createdAt))
      const isKept = isLastCopy && versions.some(other => isEqual(other.content, version.content))
      if (isKept || (!isLastCopy && this.isTooSoon(version.entityId))) return

      const options = { clientId: this.clientId, postprocess: false, writeToDevice: false }
      await this.save(vaultId, version, options)
      this.lastVersions.set(version.entityId, Date.parse(version.createdAt))
      const surplus = findSurplus([version, ...versions])
      if (surplus) await this.delete(vaultId, surplus, options)
    })
  }

  /**
   * Called before a page gets the text of another program. If that takes out lines which were written here and are in no
   * version yet, the page as it is becomes one. The program may have removed the file first, and bring an old one back for
   * which the page is made anew.
   */
  async keepLost(vaultId: string, stored: StoredDocument | null, { id, content }: StoredDocument): Promise<void> {
    const written = this.written.get(id)
    const before = stored ?? written
    if (!before || written === null) return
    const lost = new Set(linesOf(before.content))
    for (const line of linesOf(content)) lost.delete(line)
    if (!linesOf((written ?? before).content).some(line => lost.has(line))) return
    await this.addVersion(vaultId, this.createVersion(vaultId, before), true)
    this.note(id, null)
  }

  /** Called before a page gets a text that was written here. */
  note(pageId: string, page: StoredDocument | null): void {
    this.written.delete(pageId)
    this.written.set(pageId, page)
    const [oldest = ''] = this.written.keys()
    if (this.written.size > MOST_WRITTEN) this.written.delete(oldest)
  }

  private isTooSoon(pageId: string): boolean {
    const age = Date.now() - (this.lastVersions.get(pageId) ?? -Infinity)
    // One that lies ahead was made by a wrong clock, and nobody waits for its time.
    return age >= 0 && age <= PAUSE
  }

  /**
   * The versions that were made by themselves on this device, newest first. Others are neither counted nor deleted
   * here.
   */
  private async listOwn(vaultId: string, entityId: string): Promise<Version[]> {
    const versions = await this.open(vaultId, await this.table(vaultId).listByIndex('entityId', [entityId]))
    return versions
      .filter(({ clientId }) => clientId === this.authorId)
      .sort((a, b) => b.createdAt.localeCompare(a.createdAt))
  }
}

/**
 * The version that has to go when a page has too many. Those of one busy day, which followed each other closely, have a
 * limit of their own, so that they do not push out the older ones. The newest always stays.
 */
function findSurplus(versions: readonly Version[]): Version | undefined {
  if (versions.length <= MOST_VERSIONS) return undefined
  const between = versions.filter(({ createdAt }, at) => {
    const former = versions[at + 1]
    return former && Date.parse(createdAt) - Date.parse(former.createdAt) <= PAUSE
  })
  if (between.length > MOST_BETWEEN)
    return findPoorest(
      between.filter(version => version !== versions[0]),
      versions,
    )
  return versions.length - between.length > MOST_VERSIONS ? versions.at(-1) : undefined
}

/**
 * The version that says least that no other version says, in words, formulas, dates and all else that is stored. Of
 * several, the oldest.
 */
function findPoorest(some: readonly Version[], all: readonly Version[]): Version | undefined {
  const blocks = new Owners()
  const words = new Owners()
  for (const version of all) for (const block of blocksOf(version)) blocks.add(block, version)
  // Versions have most of their blocks in common. Read one by one, they would take seconds in a long page.
  for (const [block, version] of blocks) for (const word of block.match(/[^\s<>]+/g) ?? []) words.add(word, version)

  const sizes = new Map<Version | null, number>()
  for (const [word, version] of words) sizes.set(version, (sizes.get(version) ?? 0) + word.length)
  return minBy(some.toReversed(), version => sizes.get(version) ?? 0)
}

/** Which version has a text; null where several have it. */
class Owners extends Map<string, Version | null> {
  add(text: string, version: Version | null): void {
    this.set(text, this.has(text) && this.get(text) !== version ? null : version)
  }
}

function blocksOf({ content }: Version): string[] {
  return (content.content ?? '').split('</p>')
}
