import { groupBy, omit, partition, uniqBy } from 'lodash-es'
import { filterByProperties } from '@/shared/assistant/filterByProperties'
import { nearestFirst } from '@/shared/assistant/nearestFirst'
import { readDays, type KnownDays } from '@/shared/assistant/readDays'
import { resolveJiraIssues } from '@/shared/assistant/resolveJiraIssues'
import { asksForMyself, daysAsked, toPropertyFilters } from '@/shared/assistant/toPropertyFilters'
import { firstText, type MyselfRecord, type VaultItem } from '@/shared/assistant/VaultItem'
import { IntegrationType } from '@/shared/constants'
import { toDayKey } from '@/shared/dates'
import type { WorkerContext } from '../context'

/** So many of the first have their texts. All would be too much to hand over. */
const WITH_TEXT = 100

type Find = (items: VaultItem[], days?: KnownDays) => VaultItem[]

/** What the assistant asks about a vault's content. */
export class AssistantContent {
  constructor(private readonly context: WorkerContext) {}

  /**
   * The pages, events and integrations' items that pass the filters, the nearest day first. Only the first have their
   * texts, and none that pass only through their tasks.
   */
  async getRelevantContent(vaultId: string, propertiesMatch: unknown): Promise<VaultItem[]> {
    const { Events, IntegrationsDataIndexedDB: Items } = this.context.$deviceService
    const filters = toPropertyFilters(propertiesMatch)
    const myself = asksForMyself(filters) ? await this.getMyselfFromIntegrations(vaultId) : {}
    const find: Find = (items, days) => filterByProperties(items, filters, myself, days)

    const found = await this.findPages(vaultId, find, daysAsked(filters).last)
    const events = await Events.list(vaultId)
    const exceptions = groupBy(events, 'velnorRecurringId')
    const taking = events.filter(({ status }) => status !== 'cancelled')
    found.push(...find(taking.map(event => ({ ...event, exceptions: exceptions[event.id], dbTableName: 'events' }))))
    for await (const items of Items.listPaginated(vaultId)) {
      const tagged = items.map((item): VaultItem => ({ ...item, dbTableName: 'integrationData' }))
      found.push(...find(await resolveJiraIssues(tagged, ids => Items.listByIds(vaultId, ids))))
    }
    return nearestFirst(found).map((item, place) =>
      place < WITH_TEXT && item.isMeantItself !== false ? item : withoutText(item),
    )
  }

  /** Also the days until the last on which nobody has written, as My Day shows them. */
  private async findPages(vaultId: string, find: Find, last = toDayKey(new Date())): Promise<VaultItem[]> {
    const { Documents } = this.context.$deviceService
    const found: VaultItem[] = []
    // What is open on these can depend on any page of a day.
    const waiting: VaultItem[] = []
    for await (const pages of Documents.listPaginated(vaultId)) {
      const tagged = pages.map((page): VaultItem => ({ ...page, dbTableName: 'documents' }))
      const [later, now] = partition(tagged, ({ dailyDoc, content }) => dailyDoc || String(content).includes(' rrule='))
      waiting.push(...later)
      found.push(...find(now))
    }

    const template = await Documents.unwrittenDays.readTemplate(vaultId)
    const unwritten = await Documents.unwrittenDays.list(vaultId, template, last)
    const begun = unwritten.map((day): VaultItem => ({ ...day, id: day.dailyDoc, dbTableName: 'documents' }))
    const days = readDays([...waiting, ...begun], template?.content ?? '')
    // Of what the template brings only tasks can be meant, and those that come day by day are told once.
    const withTasks = find(begun, days).filter(({ matchingTasks }) => matchingTasks)
    const told = uniqBy(withTasks, ({ matchingTasks }) => matchingTasks?.map(({ text }) => text).join('\n'))
    return [...found, ...find(waiting, days), ...told.map(withoutText)]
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

function withoutText(item: VaultItem): VaultItem {
  return omit(item, 'content', 'mdContent', 'description', 'body', 'body_html') as VaultItem
}
