import { partition } from 'lodash-es'
import { ChangeType, type ChangeRecord, type StoredDocument } from '@/shared/records'
import type { BaseIndexedDB } from '../base/BaseIndexedDB'
import type { Database } from '../layer/Database'
import { reportUnlessClosed } from '../layer/errors'
import { findAwaited } from './findAwaited'
import { clearOwedLinks, listOwedLinks } from './owedLinks'
import { PageLinks } from './PageLinks'
import { renewLinks } from './renewLinks'

/** The window shows the address of a link, but not the file of a linked page. */
const TOLD_TO_ALL = '*'
/** Moves that follow each other closely count as one. */
const GATHERING = 200
/** A page that is being named has many names for a moment, and a link to one of them would follow it to the last. */
const NAMING = 3000

interface VaultLinks {
  links: PageLinks
  /** Every stored page has been read. */
  isComplete: boolean
  /** Paths at which something has come to be, with the times from which that counts. */
  arrived: Map<string, number>
  renewal?: ReturnType<typeof setTimeout>
  search?: ReturnType<typeof setTimeout>
}

/**
 * Which pages refer to which pages and pictures, and what follows from it. Stored pages link by id, files by name: when a
 * page or a picture gets another path, the files that show it follow; and a name leads there as soon as it has a bearer.
 */
export class LinkKeeper {
  private readonly vaults = new WeakMap<Database, VaultLinks>()

  constructor(private readonly repository: BaseIndexedDB<StoredDocument>) {}

  /** Pages as they are found when a vault is opened. What has changed since then is known already. */
  learn(vaultId: string, pages: readonly StoredDocument[]): void {
    const { links, arrived } = this.of(vaultId)
    for (const { id, content, filepath, title, yamlHeader } of pages) {
      if (!links.has(id)) links.set(id, content, yamlHeader)
      arrived.set(filepath ?? title, 0)
    }
  }

  /** All pages are known. Some may have moved just before the application was closed. */
  complete(vaultId: string): void {
    this.of(vaultId).isComplete = true
    this.renewSoon(vaultId)
    this.arrive(vaultId, [])
  }

  follow(vaultId: string, { type, key, obj, oldObj, mods, source }: ChangeRecord<StoredDocument>): void {
    const { links, arrived } = this.of(vaultId)
    if (type === ChangeType.DELETE) return links.delete(key)
    const isNew = type === ChangeType.CREATE
    const isRewritten = isNew || 'content' in (mods ?? {}) || 'yamlHeader' in (mods ?? {})
    if (obj && isRewritten) links.set(key, obj.content, obj.yamlHeader)
    if (!isNew && 'filepath' in (mods ?? {})) this.renewSoon(vaultId)
    if (!obj || !(isNew || 'filepath' in (mods ?? {}) || 'title' in (mods ?? {}))) return
    if (oldObj) arrived.delete(oldObj.filepath ?? oldObj.title)
    this.arrive(vaultId, [obj.filepath ?? obj.title], source === 'device' ? 0 : NAMING)
  }

  /** Pages or files are there, to which a text may have led in vain. */
  arrive(vaultId: string, paths: readonly string[], delay = 0): void {
    const vault = this.of(vaultId)
    for (const path of paths) vault.arrived.set(path, Date.now() + delay)
    if (vault.isComplete) this.searchLater(vaultId, vault)
  }

  private searchLater(vaultId: string, vault: VaultLinks): void {
    vault.search ??= setTimeout(() => {
      vault.search = undefined
      const present = [...vault.arrived].flatMap(([path, time]) => (time <= Date.now() ? path : []))
      for (const path of present) vault.arrived.delete(path)
      if (vault.arrived.size > 0) this.searchLater(vaultId, vault)
      const message = `Pages of vault ${vaultId} still show the names of what has come as text`
      const awaiting = vault.links.listAwaiting(present)
      findAwaited(this.repository, vaultId, awaiting).catch(reportUnlessClosed(message))
    }, GATHERING)
  }

  /** The pages that show each of these pictures. */
  async listShowing(vaultId: string, imageIds: readonly string[]): Promise<Map<string, string[]>> {
    const { links, isComplete } = this.of(vaultId)
    if (imageIds.length > 0 && !isComplete) {
      for await (const pages of this.repository.listPaginated(vaultId)) this.learn(vaultId, pages)
    }
    return new Map(imageIds.map(id => [id, links.listReferringTo(id)]))
  }

  /** Files have moved to which others may refer. */
  renewSoon(vaultId: string): void {
    const vault = this.of(vaultId)
    if (!vault.isComplete) return
    vault.renewal ??= setTimeout(() => {
      vault.renewal = undefined
      const message = `Links to pages that have moved in vault ${vaultId} are still the old ones`
      this.renew(vaultId, vault.links).catch(reportUnlessClosed(message))
    }, GATHERING)
  }

  private async renew(vaultId: string, links: PageLinks): Promise<void> {
    const database = this.repository.database(vaultId)
    const owed = await listOwedLinks(database)
    if (owed.length === 0) return
    const formerPaths = Object.fromEntries(owed.map(({ recordId, formerPath }) => [recordId, formerPath]))
    const moved = Object.keys(formerPaths)
    const folders = await this.repository.context.$deviceService.Projects.table(vaultId).getExisting(moved)
    const movedFolders = folders.flatMap(({ id, filepath }) =>
      filepath ? { from: formerPaths[id]!, to: filepath } : [],
    )
    // From another place, the links of a page itself may lead to namesakes. With a folder, files move of which nobody here
    // knows the names.
    const pageIds = new Set([
      ...links.listLinkingTo(formerPaths),
      ...moved.filter(id => links.hasLinks(id)),
      ...(movedFolders.length > 0 ? links.listWithAddresses() : []),
    ])
    const [withAddresses, others] = partition([...pageIds], id => links.hasAddresses(id))
    await renewLinks(this.repository, vaultId, others, formerPaths, undefined, movedFolders)
    await renewLinks(this.repository, vaultId, withAddresses, formerPaths, TOLD_TO_ALL, movedFolders)
    await clearOwedLinks(database, owed)
  }

  private of(vaultId: string): VaultLinks {
    const database = this.repository.database(vaultId)
    const vault = this.vaults.get(database) ?? {
      links: new PageLinks(),
      isComplete: false,
      arrived: new Map<string, number>(),
    }
    this.vaults.set(database, vault)
    return vault
  }
}
