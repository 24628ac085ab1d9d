import { filterByProperties } from '@/shared/assistant/filterByProperties'
import { PROVIDED_RESULTS } from '@/shared/assistant/limits'
import { resolveJiraIssues } from '@/shared/assistant/resolveJiraIssues'
import { asksForMyself, listFilters } from '@/shared/assistant/toPropertyFilters'
import { firstText, type MyselfRecord, type VaultItem } from '@/shared/assistant/VaultItem'
import { IntegrationType } from '@/shared/constants'
import type { WorkerContext } from '../context'

/** What the assistant asks about a vault's content. */
export class AssistantContent {
  constructor(private readonly context: WorkerContext) {}

  /** The pages, the events, then the integrations' items that pass the filters. Only the first have their texts. */
  async getRelevantContent(vaultId: string, propertiesMatch: unknown): Promise<VaultItem[]> {
    const { Documents, IntegrationsDataIndexedDB: Items } = this.context.$deviceService
    const filters = listFilters(propertiesMatch)
    const myself = asksForMyself(filters) ? await this.getMyselfFromIntegrations(vaultId) : {}
    const kept: VaultItem[] = []
    const keep = (items: VaultItem[]) => {
      for (const item of filterByProperties(items, filters, myself)) {
        kept.push(
          kept.length < PROVIDED_RESULTS
            ? item
            : { ...item, content: undefined, mdContent: undefined, description: undefined },
        )
      }
    }

    for await (const pages of Documents.listPaginated(vaultId)) {
      keep(pages.map(page => ({ ...page, dbTableName: 'documents' })))
    }
    const events = await this.context.$deviceService.Events.list(vaultId)
    const taking = events.filter(({ status }) => status !== 'cancelled')
    keep(taking.map(event => ({ ...event, dbTableName: 'events' })))
    for await (const items of Items.listPaginated(vaultId)) {
      const tagged = items.map((item): VaultItem => ({ ...item, dbTableName: 'integrationData' }))
      keep(await resolveJiraIssues(tagged, ids => Items.listByIds(vaultId, ids)))
    }
    return kept
  }

  async getMyselfFromIntegrations(vaultId: string): Promise<MyselfRecord> {
    const { Integrations, IntegrationsDataIndexedDB: Items } = this.context.$deviceService
    const integrations = await Integrations.list(vaultId)
    const ofType = (wanted: IntegrationType) => integrations.find(({ type }) => type === wanted)
    const github = ofType(IntegrationType.GITHUB)?.data?.account

    const site = firstText(ofType(IntegrationType.JIRA), 'data.clouds.0.id')
    const prefix = `jira_AMyself/${site}/`
    // Records lie in the order of their ids, so it is the first one after the prefix.
    const [next] = site ? await Items.list(vaultId, undefined, undefined, prefix, 1) : []
    return { ...(github ? { github } : {}), ...(next?.id.startsWith(prefix) && { jira: next }) }
  }
}
