import { chunk, uniqBy } from 'lodash-es'
import type { PayloadOf } from '@/shared/bus'
import type * as linear from '@/shared/linear'
import {
  buildLinearIssueFilter,
  filterIssuesByView,
  fromAnswer,
  LinearEntityType as Type,
  LinearFailure,
  parseId,
  LinearOperation as Operation,
  remoteIdOf,
  type LinearFilter,
  type LinearIssueRecord,
} from '@/shared/linear'
import type { ServiceClock } from '@/shared/timing'
import type { IntegrationContext } from '../IntegrationContext'
import type { IntegrationItems } from '../IntegrationItems'
import { LinearRecords } from './LinearRecords'

type Question = keyof linear.LinearCloudRequests
type DataOf<Name extends Question> = Extract<linear.LinearCloudRequests[Name]['reply'], { data: unknown }>['data']

export type LinearItem = linear.LinearRecord & { archivedAt?: string | null }

const PAGE_SIZE = 100
/** The most that Linear gives at once. */
const IDS_AT_ONCE = 250
/** Milliseconds, enough for a request, the renewal of its token, and the request again. */
const CLOUD_TIMEOUT = 130_000

/** Fetches for one integration and stores what it finds, each page before the next is asked for. */
export class LinearController {
  private readonly records: LinearRecords

  constructor(
    private readonly context: Pick<IntegrationContext, 'invoke'>,
    private readonly integration: linear.LinearIntegrationRecord,
    private readonly items: IntegrationItems<LinearItem>,
    private readonly clock: ServiceClock,
  ) {
    this.records = new LinearRecords(integration)
  }

  /** Linear's ids of the selected teams. */
  prepareTeams(): string[] {
    return (this.integration.data.teams ?? []).map(remoteIdOf)
  }

  getMyself(): Promise<linear.LinearAccount> {
    return this.ask(Operation.GET_MYSELF, {})
  }

  getOrganization(): Promise<linear.LinearOrganization> {
    return this.ask(Operation.GET_ORGANIZATION, {})
  }

  // Metadata

  /**
   * Always loads all teams. When the person joins one, the team itself has not changed, and a search for changes would
   * miss it.
   */
  async loadAllTeams(): Promise<void> {
    const all: linear.LinearRemoteTeam[] = []
    for await (const { teams } of pages(page => this.ask(Operation.GET_TEAMS, page))) all.push(...teams)
    await this.items.store(all.map(team => this.records.record(Type.TEAM, team)))
  }

  async loadAllPriorities(): Promise<void> {
    const { priorities } = await this.ask(Operation.GET_PRIORITIES, {})
    await this.items.store(priorities.map(priority => this.records.record(Type.PRIORITY, priority)))
  }

  /** Always loads all states of a team, since the progress that one stands for depends on the others. */
  async getPaginatedStates(teamId: string): Promise<void> {
    const all: linear.LinearRemoteState[] = []
    for await (const { states } of pages(page => this.ask(Operation.GET_STATES, page), ofTeam(teamId)))
      all.push(...states)
    await this.items.store(this.records.states(all, teamId))
  }

  async getPaginatedUsers(teamId: string, filter: LinearFilter): Promise<void> {
    for await (const { users } of pages(page => this.ask(Operation.GET_USERS, { ...page, teamId }), filter)) {
      await this.items.store(users.map(user => this.records.user(user, teamId, true)))
    }
  }

  async getPaginatedProjects(teamId: string, filter: LinearFilter): Promise<void> {
    for await (const { projects } of pages(page => this.ask(Operation.GET_PROJECTS, { ...page, teamId }), filter)) {
      await this.items.store(projects.map(project => this.records.record(Type.PROJECT, project, teamId)))
    }
  }

  async getPaginatedCycles(teamId: string, filter: LinearFilter): Promise<void> {
    for await (const { cycles } of pages(page => this.ask(Operation.GET_CYCLES, page), {
      ...filter,
      ...ofTeam(teamId),
    })) {
      await this.items.store(cycles.map(cycle => this.records.record(Type.CYCLE, cycle, teamId)))
    }
  }

  /** Loads the labels of a team, or without one those of the whole workspace. */
  async getPaginatedLabels(teamId: string | null, filter: LinearFilter): Promise<void> {
    const owner = teamId ? ofTeam(teamId) : { team: { null: true } }
    for await (const { labels } of pages(page => this.ask(Operation.GET_LABELS, page), { ...filter, ...owner })) {
      await this.items.store(labels.map(label => this.records.label(label)))
    }
  }

  // Issues

  /** Fetches the first page of issues, and stores nothing. */
  async getIssues(filter: LinearFilter): Promise<LinearIssueRecord[]> {
    return this.toRecords((await this.ask(Operation.GET_ISSUES, { first: PAGE_SIZE, filter })).issues)
  }

  getIssuesPreview(view: linear.LinearViewDefinition): Promise<LinearIssueRecord[]> {
    return this.getIssues(buildLinearIssueFilter(this.integration, view))
  }

  async loadViewIssues(view: linear.LinearViewDefinition): Promise<void> {
    for await (const issues of this.issuePages(buildLinearIssueFilter(this.integration, view)))
      await this.items.store(issues)
  }

  /** Fetches changed issues, and stores those that are stored already or that a view shows. */
  async fetchIssueUpdates(since?: string): Promise<void> {
    const teams = this.prepareTeams()
    if (teams.length === 0) return
    // Linear does not always count archiving as an update, so it is asked for separately. Issues that were archived
    // before the account was connected have never been in a view.
    const archived = { archivedAt: { gte: since ?? new Date(this.integration.createdAt ?? 0).toISOString() } }
    const changed = since ? { updatedAt: { gte: since } } : { archivedAt: { null: true } }
    const filter = { or: [changed, archived], team: { id: { in: teams } } }
    for await (const issues of this.issuePages(filter, { includeArchived: true })) {
      const stored = await this.listStored(issues)
      const current = new Set(issues.map(({ id }) => id))
      const moved = stored.filter(({ id }) => !current.has(id))
      await this.items.store(matchIssues(issues, stored, this.integration.data.views ?? []), moved)
    }
  }

  /** Looks after issues that were moved to a team that is not selected, or deleted for good. No list tells of those. */
  async findMissingIssues(): Promise<void> {
    const teams = this.prepareTeams()
    const stored = (await this.items.listIds()).filter(id => {
      const { type, teamId = '' } = parseId(id)
      return type === Type.ISSUE && teams.includes(teamId)
    })
    for (const some of chunk(stored, IDS_AT_ONCE)) {
      const filter = { id: { in: some.map(remoteIdOf) }, team: { id: { in: teams } } }
      const { ids } = await this.ask(Operation.GET_ISSUE_IDS, { first: IDS_AT_ONCE, filter })
      const missing = await this.items.listByIds(some.filter(id => !ids.includes(remoteIdOf(id))))
      for (const { id } of missing.filter(({ archivedAt }) => !archivedAt)) await this.followIssue(id)
    }
  }

  /** Reads issues again that pages name, and whose teams are not selected. */
  async readOthersAgain(): Promise<void> {
    const teams = this.prepareTeams()
    const issues = await this.items.listByQuery({ type: { eq: Type.ISSUE } })
    for (const { id, archivedAt } of issues)
      if (!archivedAt && !teams.includes(parseId(id).teamId ?? '')) await this.followIssue(id)
  }

  /**
   * An issue that has moved gets another record. One that is gone is archived: it leaves the views, and stays for the
   * pages that name it.
   */
  private async followIssue(id: string): Promise<void> {
    const issue = await this.getIssue({ issueId: remoteIdOf(id) })
    if (!issue) await this.items.store([{ id, archivedAt: new Date().toISOString() }])
    else await this.items.store([issue], issue.id === id ? [] : [{ id }])
  }

  /** Finds issues under any selected team, since one that has moved is still stored under its former team. */
  listStored(issues: LinearIssueRecord[]): Promise<{ id: string }[]> {
    const teams = this.prepareTeams()
    return this.items.listByIds(
      issues.flatMap(({ id }) => teams.map(team => this.records.idOf(Type.ISSUE, remoteIdOf(id), team))),
    )
  }

  async getIssue(lookup: linear.LinearIssueLookup): Promise<LinearIssueRecord | null> {
    const issue = await this.ask(Operation.GET_ISSUE, lookup)
    return issue && ((await this.toRecords([issue]))[0] ?? null)
  }

  async searchIssues(query: string, filter?: LinearFilter): Promise<LinearIssueRecord[]> {
    return this.toRecords(await this.ask(Operation.SEARCH_ISSUES, { query, filter }))
  }

  updateIssue(issueId: string, issue: linear.LinearIssueUpdate): Promise<boolean> {
    return this.ask(Operation.UPDATE_ISSUE, { issueId, issue })
  }

  async getCommentsAndHistory(issueId: string, teamId: string): Promise<linear.LinearActivity> {
    const { people, ...activity } = await this.ask(Operation.GET_COMMENTS_AND_HISTORY, { issueId })
    await this.savePeople(people.map(user => this.records.user(user, teamId, false)))
    return this.records.activity(activity, teamId)
  }

  private async *issuePages(
    filter: LinearFilter,
    { includeArchived = false } = {},
  ): AsyncGenerator<LinearIssueRecord[]> {
    for await (const { issues } of pages(
      page => this.ask(Operation.GET_ISSUES, { ...page, includeArchived }),
      filter,
    )) {
      if (issues.length === 0) return
      yield await this.toRecords(issues)
    }
  }

  private async toRecords(issues: linear.LinearRemoteIssue[]): Promise<LinearIssueRecord[]> {
    const people = issues.flatMap(({ assignee, creator, team }) =>
      [assignee, creator].flatMap(user => (user ? this.records.user(user, team, false) : [])),
    )
    await this.savePeople(people)
    return issues.map(issue => this.records.issue(issue))
  }

  /**
   * Stores people whom issues name. The list of a team's members leaves out those who have left, and others who have
   * issues of the team.
   */
  private async savePeople(people: linear.LinearUserRecord[]): Promise<void> {
    const known = new Set((await this.items.listByIds(people.map(({ id }) => id))).map(({ id }) => id))
    const unknown = people.filter(({ id }) => !known.has(id))
    if (unknown.length > 0) await this.items.store(uniqBy(unknown, 'id'))
  }

  private async ask<Name extends Question>(
    operation: Name,
    asked: Omit<linear.LinearCloudRequests[Name]['payload'], 'integration'>,
  ): Promise<DataOf<Name>> {
    const payload = { ...asked, integration: this.integration } as PayloadOf<'cloudService', Name>
    const answer = await this.context
      .invoke('cloudService', operation, payload, [], CLOUD_TIMEOUT)
      .catch((cause: unknown) => {
        throw new LinearFailure('unreachable', { cause })
      })
    const given = answer as linear.LinearAnswer<DataOf<Name>> | null
    this.clock.hear(given?.date)
    return fromAnswer(given)
  }
}

function ofTeam(teamId: string): LinearFilter {
  return { team: { id: { eq: teamId } } }
}

async function* pages<Page extends { after: string | null }>(
  ask: (query: linear.LinearPageQuery) => Promise<Page>,
  filter: LinearFilter = {},
): AsyncGenerator<Page> {
  let after: string | null = null
  do {
    const page: Page = await ask({ first: PAGE_SIZE, after, filter })
    yield page
    after = page.after
  } while (after)
}

function matchIssues(
  issues: LinearIssueRecord[],
  stored: { id: string }[],
  views: linear.LinearViewDefinition[],
): LinearIssueRecord[] {
  const known = new Set(stored.map(({ id }) => remoteIdOf(id)))
  const wanted = new Set(views.flatMap(view => filterIssuesByView(issues, view)))
  return issues.filter(issue => known.has(remoteIdOf(issue.id)) || wanted.has(issue))
}
