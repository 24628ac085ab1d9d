import { differenceInCalendarDays } from 'date-fns'
import { groupBy, omit, partition, pick } from 'lodash-es'
import { filterByProperties } from '@/shared/assistant/filterByProperties'
import { nearestFirst } from '@/shared/assistant/nearestFirst'
import { PagesOfDays } from '@/shared/assistant/PagesOfDays'
import { resolveJiraIssues } from '@/shared/assistant/resolveJiraIssues'
import { asksForMyself, daysAsked, listFilters, type PropertyFilter } from '@/shared/assistant/toPropertyFilters'
import { firstText, type MyselfRecord, type VaultItem } from '@/shared/assistant/VaultItem'
import { IntegrationType } from '@/shared/constants'
import { parseDayKey } from '@/shared/dates'
import type { WorkerContext } from '../context'

/** More than the model can be given. Of the others it learns only how many there are. */
const MOST_LISTED = 300

/** What the assistant asks about a vault's content. */
export class AssistantContent {
  constructor(private readonly context: WorkerContext) {}

  /**
   * The pages, events and integrations' items that pass the filters, the nearest day first. `ids` are those of which the
   * texts matter too. Without them all count, and a page that passes only through its tasks comes without its text.
   */
  async getRelevantContent(vaultId: string, propertiesMatch: unknown, ids?: string[]): Promise<VaultItem[]> {
    const { Documents, Events, IntegrationsDataIndexedDB: Items } = this.context.$deviceService
    const filters = listFilters(propertiesMatch)
    const myself = asksForMyself(filters) ? await this.getMyselfFromIntegrations(vaultId) : {}
    const wanted = ids && new Set(ids)
    const days = new PagesOfDays()
    const kept: VaultItem[] = []
    const keep = (items: VaultItem[]) => {
      const possible = wanted ? items.filter(({ id }) => wanted.has(id)) : items
      for (const item of filterByProperties(possible, filters, myself, days)) {
        kept.push(wanted || item.isMeantItself !== false ? item : withoutText(item))
      }
    }

    // What is open on these pages can depend on any page of a day.
    const waiting: VaultItem[] = []
    for await (const pages of Documents.listPaginated(vaultId)) {
      for (const page of pages) days.read(page)
      const tagged = pages.map((page): VaultItem => ({ ...page, dbTableName: 'documents' }))
      const [later, now] = partition(tagged, ({ dailyDoc, content }) => dailyDoc || String(content).includes(' rrule='))
      waiting.push(...later)
      keep(now)
    }
    const template = await Documents.unwrittenDays.readTemplate(vaultId)
    const unwritten = await Documents.unwrittenDays.list(vaultId, template, daysUntilLast(filters))
    for (const day of unwritten) days.read(day)
    days.findOver(template?.content ?? '')
    keep(waiting)
    // Nobody has written on these days.
    const begun = unwritten.map((day): VaultItem => ({ ...day, id: day.dailyDoc, dbTableName: 'documents' }))
    if (!wanted) kept.push(...withNewTasks(filterByProperties(begun, filters, myself, days)))

    const events = await Events.list(vaultId)
    const exceptions = groupBy(events, 'velnorRecurringId')
    const taking = events.filter(({ status }) => status !== 'cancelled')
    keep(taking.map(event => ({ ...event, exceptions: exceptions[event.id], dbTableName: 'events' })))
    for await (const items of Items.listPaginated(vaultId)) {
      const tagged = items.map((item): VaultItem => ({ ...item, dbTableName: 'integrationData' }))
      keep(await resolveJiraIssues(tagged, ids => Items.listByIds(vaultId, ids)))
    }
    return nearestFirst(kept).map((item, place) => (place < MOST_LISTED ? item : pick(item, 'id', 'dbTableName')))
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

/** Today counts, also if no day is asked for. */
function daysUntilLast(filters: PropertyFilter[]): number {
  const { last } = daysAsked(filters)
  return last ? differenceInCalendarDays(parseDayKey(last), new Date()) + 1 : 1
}

/** Of what a template brings, only tasks can be meant. What comes on several of the days is told once. */
function withNewTasks(days: VaultItem[]): VaultItem[] {
  const told = new Set<string>()
  return days.flatMap(day => {
    const matchingTasks = (day.matchingTasks ?? []).filter(({ text }) => !told.has(text))
    for (const { text } of matchingTasks) told.add(text)
    return matchingTasks.length > 0 ? withoutText({ ...day, matchingTasks }) : []
  })
}

function withoutText(item: VaultItem): VaultItem {
  return omit(item, 'content', 'mdContent', 'description', 'body', 'body_html') as VaultItem
}
