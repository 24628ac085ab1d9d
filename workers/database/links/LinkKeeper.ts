import { partition } from 'lodash-es'
import { ChangeType, type ChangeRecord, type StoredDocument } from '@/shared/records'
import type { BaseIndexedDB } from '../base/BaseIndexedDB'
import type { Database } from '../layer/Database'
import { reportUnlessClosed } from '../layer/errors'
import { clearOwedLinks, listOwedLinks } from './owedLinks'
import { PageLinks } from './PageLinks'
import { renewLinks } from './renewLinks'

/** The window shows the address of a link, but not the file of a linked page. */
const TOLD_TO_ALL = '*'
/** Moves that follow each other closely count as one. */
const GATHERING = 200

interface VaultLinks {
  links: PageLinks
  /** Every stored page has been read. */
  isComplete: boolean
  timer?: ReturnType<typeof setTimeout>
}

/** Stored pages link by id, files by name: when a page gets another path, the files that show links to it follow. */
export class LinkKeeper {
  private readonly vaults = new WeakMap<Database, VaultLinks>()

  constructor(private readonly repository: BaseIndexedDB<StoredDocument>) {}

  /** Pages as they are found when a vault is opened. What has changed since then is known already. */
  learn(vaultId: string, pages: readonly StoredDocument[]): void {
    const { links } = this.of(vaultId)
    for (const { id, content } of pages) if (!links.has(id)) links.set(id, content)
  }

  /** All pages are known. Some may have moved just before the application was closed. */
  complete(vaultId: string): void {
    this.of(vaultId).isComplete = true
    this.renewSoon(vaultId)
  }

  follow(vaultId: string, { type, key, obj, mods }: ChangeRecord<StoredDocument>): void {
    const { links } = this.of(vaultId)
    if (type === ChangeType.DELETE) return links.delete(key)
    if (obj && (type === ChangeType.CREATE || 'content' in (mods ?? {}))) links.set(key, obj.content)
    if (type === ChangeType.UPDATE && 'filepath' in (mods ?? {})) this.renewSoon(vaultId)
  }

  private renewSoon(vaultId: string): void {
    const vault = this.of(vaultId)
    if (!vault.isComplete) return
    vault.timer ??= setTimeout(() => {
      vault.timer = undefined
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
    // From another place, the links of a page itself may lead to namesakes.
    const pageIds = new Set([...links.listLinkingTo(formerPaths), ...moved.filter(id => links.hasLinks(id))])
    const [withAddresses, others] = partition([...pageIds], id => links.hasAddresses(id))
    await renewLinks(this.repository, vaultId, others, formerPaths)
    await renewLinks(this.repository, vaultId, withAddresses, formerPaths, TOLD_TO_ALL)
    await clearOwedLinks(database, owed)
  }

  private of(vaultId: string): VaultLinks {
    const database = this.repository.database(vaultId)
    const vault = this.vaults.get(database) ?? { links: new PageLinks(), isComplete: false }
    this.vaults.set(database, vault)
    return vault
  }
}
