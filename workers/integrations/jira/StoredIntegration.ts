import { omit, union, without } from 'lodash-es'
import { loadsIdOf, type JiraIntegrationRecord, type JiraLoads, type JiraProjectProgress } from '@/shared/jira'
import { KeyedQueue } from '@/shared/timing'
import type { IntegrationContext } from '../IntegrationContext'
import { VaultRecords } from '../VaultRecords'

const turns = new KeyedQueue()

/**
 * An integration and how far its loads have come. It is read anew each time, since an old copy may hold a used token
 * and a former choice of projects.
 */
export class StoredIntegration {
  readonly id: string
  readonly vaultId: string
  private readonly integrations: VaultRecords<JiraIntegrationRecord>
  private readonly items: VaultRecords<JiraLoads & { id: string; integrationId: string }>

  constructor(context: IntegrationContext, { id, vaultId }: { id: string; vaultId: string }) {
    this.id = id
    this.vaultId = vaultId
    this.integrations = new VaultRecords(context, 'integrations', vaultId)
    this.items = new VaultRecords(context, 'integrationsData', vaultId)
  }

  read(): Promise<JiraIntegrationRecord | null> {
    return this.integrations.retrieve(this.id)
  }

  /** Changes only the given fields, also within `data`. An integration that was removed stays so. */
  async update(changes: (stored: JiraIntegrationRecord) => Partial<JiraIntegrationRecord> | null): Promise<void> {
    const stored = await this.read()
    const fields = stored && changes(stored)
    if (fields) await this.integrations.save({ ...fields, id: this.id })
  }

  async readLoads(): Promise<JiraLoads> {
    return (await this.items.retrieve(loadsIdOf(this.id))) ?? {}
  }

  updateLoads(changes: (stored: JiraLoads) => JiraLoads): Promise<void> {
    return turns.run(this.id, async () => {
      const fields = changes(await this.readLoads())
      if (await this.read()) await this.items.save({ ...fields, id: loadsIdOf(this.id), integrationId: this.id })
    })
  }

  beginEdit(issueId: string): Promise<void> {
    return this.updateLoads(({ edits = [] }) => ({ edits: union(edits, [issueId]) }))
  }

  endEdit(issueId: string): Promise<void> {
    return this.updateLoads(({ edits = [] }) => ({ edits: without(edits, issueId) }))
  }

  /** Notes that these projects have to be loaded. Whatever interrupts that, a later run goes on with it. */
  async beginLoads(projectIds: string[]): Promise<void> {
    if (projectIds.length === 0) return
    await this.updateLoads(({ updateProgress }) => ({
      updateProgress: { ...updateProgress, ...Object.fromEntries(projectIds.map(id => [id, {}])) },
    }))
  }

  async saveProgress(projectId: string, progress: JiraProjectProgress): Promise<void> {
    await this.update(({ failure }) => (failure ? { failure: null } : null))
    await this.updateLoads(({ updateProgress }) => ({
      updateProgress: { ...updateProgress, [projectId]: { ...updateProgress?.[projectId], ...progress } },
    }))
  }

  endLoad(projectId: string): Promise<void> {
    return this.updateLoads(({ updateProgress }) => {
      const left = omit(updateProgress, [projectId])
      return { updateProgress: Object.keys(left).length > 0 ? left : null }
    })
  }
}
