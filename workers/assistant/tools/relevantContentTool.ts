import { filterByProperties } from '@/shared/assistant/filterByProperties'
import { PROVIDED_RESULTS } from '@/shared/assistant/limits'
import { nearestFirst } from '@/shared/assistant/nearestFirst'
import { resolveJiraIssues } from '@/shared/assistant/resolveJiraIssues'
import {
  asksForDayOrStatus,
  asksForMyself,
  listFilters,
  type PropertyFilter,
} from '@/shared/assistant/toPropertyFilters'
import type { VaultItem } from '@/shared/assistant/VaultItem'
import { SearchIndex } from '@/shared/constants'
import type { AssistantContext } from '../AssistantContext'
import type { Tool } from './AssistantToolRegistry'
import { buildContentItems } from './buildContentItems'

const callerContext = 'tools/content getRelevantEntities'
const pageKinds: SearchIndex[] = [SearchIndex.DOCUMENT, SearchIndex.MY_DAY]
const itemKinds: SearchIndex[] = [SearchIndex.JIRA_ISSUE, SearchIndex.INTEGRATION_DATA]

interface Findings {
  found: VaultItem[]
  /** More may be found in a moment. */
  isIndexing?: boolean
}

/** Finds records by their words, their properties, or both. */
export function relevantContentTool(context: AssistantContext): Tool {
  async function findByWords(vaultId: string, text: string, filters: PropertyFilter[]): Promise<Findings> {
    const { found, isIndexing } = await getRelevantEntities(vaultId, text)
    if (asksForDayOrStatus(filters)) {
      // Of a page that was found by its words, the text matters as well.
      const byId = new Map(found.map(item => [item.id, item]))
      const matching = (await findByProperties(vaultId, filters)).filter(({ id }) => byId.has(id))
      return { found: matching.map(item => ({ ...byId.get(item.id), ...item })), isIndexing }
    }
    const myself = asksForMyself(filters)
      ? await context.invoke('database', 'database get integration myself', { vaultId })
      : {}
    const resolved = await resolveJiraIssues(found, ids => listByIds(vaultId, 'integrationsData', ids))
    const matching = filterByProperties(resolved, filters, myself)
    // Of days and events the nearest are meant, not those that have the words most often.
    const isAboutTime = filters.some(({ key, value }) => key === 'type' && (value === 'daily_doc' || value === 'event'))
    return { found: isAboutTime ? nearestFirst(matching) : matching, isIndexing }
  }

  async function findByProperties(vaultId: string, propertiesMatch: PropertyFilter[]): Promise<VaultItem[]> {
    const payload = { vaultId, propertiesMatch }
    const items = await context.invoke('database', 'database get relevant content', { payload })
    return Array.isArray(items) ? items : []
  }

  /** Answers the best matches first. */
  async function getRelevantEntities(vaultId: string, query: string): Promise<Findings> {
    const { documents: hits, isIndexing } = await context.invoke('searchService', 'search query', {
      query,
      options: {
        fields: ['title', 'content'],
        activeVault: { id: vaultId },
        thisVaultOnly: true,
        excludeTypes: [SearchIndex.COMMANDS],
      },
      callerContext,
    })
    // The search also finds days that have no page yet, and those have no id.
    const idsOf = (kinds: SearchIndex[]) =>
      hits.filter(hit => hit.id && kinds.includes(hit.searchIndexType)).map(hit => hit.id)
    const eventIds = idsOf([SearchIndex.EVENT])
    const [pages, items, ...events] = await Promise.all([
      listByIds(vaultId, 'documents', idsOf(pageKinds)),
      listByIds(vaultId, 'integrationsData', idsOf(itemKinds)),
      listByIds(vaultId, 'events', eventIds),
      listByIds(vaultId, 'googleCalendarEvents', eventIds),
    ])
    const scores = new Map(hits.map(({ id, score }) => [id, score]))
    const found = [
      ...pages.map((page): VaultItem => ({ ...page, dbTableName: 'documents' })),
      ...items.map((item): VaultItem => ({ ...item, dbTableName: 'integrationData' })),
      ...events.flat().map((event): VaultItem => ({ ...event, dbTableName: 'events' })),
    ].sort((first, second) => (scores.get(second.id) ?? 0) - (scores.get(first.id) ?? 0))
    return { found, isIndexing }
  }

  async function listByIds(vaultId: string, table: string, ids: string[]): Promise<{ id: string }[]> {
    if (ids.length === 0) return []
    const request = { vaultId, table, payload: { vaultId, ids }, callerContext }
    const records = await context.invoke('database', 'database list by ids', request)
    return Array.isArray(records) ? records : []
  }

  return async (vaultId, { content_match: words, properties_match: properties }) => {
    const filters = listFilters(properties)
    const text = typeof words === 'string' ? words.replaceAll(',', ' ') : ''
    const { found, isIndexing }: Findings = text.trim()
      ? await findByWords(vaultId, text, filters)
      : { found: await findByProperties(vaultId, filters) }
    // What is asked for by its day or status is wanted whole, anything else at its best.
    const content = buildContentItems(asksForDayOrStatus(filters) ? found : found.slice(0, PROVIDED_RESULTS), text)
    return {
      metadata: {
        totalResultsCount: found.length,
        providedResultsCount: content.length,
        ...((context.isReading || isIndexing) && { isVaultStillBeingRead: true }),
      },
      content,
      ids: found.slice(0, content.length).map(({ id }) => id),
    }
  }
}
