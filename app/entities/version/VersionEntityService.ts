import type { AppServices } from '@/services'
import { DatabaseOperation } from '@/shared/constants'
import type { PageHtml, Version } from '@/shared/records'
import { useDocumentStore, useVaultStore } from '@/store'

/** The kept states of a page. */
export class VersionEntityService {
  constructor(private readonly context: AppServices) {}

  async byId(id: string): Promise<Version | null> {
    const vaultId = useVaultStore().activeVaultId ?? ''
    const versions = await this.context.serviceRegistry.invoke('database', DatabaseOperation.LIST_BY_IDS, {
      table: 'versions',
      payload: { vaultId, ids: [id] },
      callerContext: 'entities/version byId',
    })
    return asVersions(versions)[0] ?? null
  }

  /** The newest first. */
  async getVersions(pageId: string): Promise<Version[]> {
    const vaultId = useVaultStore().activeVaultId ?? ''
    const versions = await this.context.serviceRegistry.invoke('database', DatabaseOperation.LIST_BY_QUERY, {
      table: 'versions',
      payload: { vaultId, query: { entityId: { eq: pageId } } },
      callerContext: 'entities/version getVersions',
    })
    return asVersions(versions).sort((a, b) => (a.updatedAt < b.updatedAt ? 1 : -1))
  }

  /** Keeps a state of the page that is being replaced, unless an earlier version is the same. */
  async keepReplaced(pageId: string, content: PageHtml): Promise<void> {
    const page = this.context.entities.page.byId(pageId)
    if (!page?.vaultId) return
    const { id, vaultId, title, icon, pageStatus } = page
    await this.context.serviceRegistry.invoke('database', DatabaseOperation.KEEP_VERSION, {
      payload: { vaultId, page: { id, content, title, icon, pageStatus } },
      callerContext: 'entities/version keepReplaced',
    })
  }

  /** Keeps the page as it is now. */
  async createVersionFromPage(pageId: string): Promise<void> {
    const page = this.context.entities.page.byId(pageId)
    const content = await useDocumentStore().textOf(pageId)
    if (!page || content === null) return
    const { vaultId, title, icon, pageStatus } = page
    const now = new Date().toISOString()
    const entity: Version = {
      id: crypto.randomUUID(),
      entityId: pageId,
      entityType: 'document',
      clientId: crypto.randomUUID(),
      vaultId,
      content: { content, title, icon, pageStatus },
      createdAt: now,
      updatedAt: now,
    }
    await this.context.serviceRegistry.invoke('database', DatabaseOperation.SAVE, {
      table: 'versions',
      vaultId,
      payload: { vaultId, entity },
      callerContext: 'entities/version createVersionFromPage',
    })
  }
}

function asVersions(records: unknown): Version[] {
  return Array.isArray(records) ? (records as Version[]) : []
}
