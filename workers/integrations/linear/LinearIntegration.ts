import { difference } from 'lodash-es'
import { IntegrationType } from '@/shared/constants'
import { IntegrationAuthStatus } from '@/shared/integrations'
import {
  linearFailureTexts,
  parseId,
  reasonOf,
  remoteIdOf,
  toAnswer,
  type LinearFailureReason,
  type LinearFilter,
  type LinearIntegrationRecord,
  type LinearIssueLookup,
  type LinearIssueRecord,
} from '@/shared/linear'
import type { Integration } from '@/shared/records'
import { Runner, type RunnerOperations } from '../Runner'
import { timeOfRun } from '../timeOfRun'
import { LinearController, type LinearStorage } from './LinearController'

const ITEMS = 'integrationsData'
/** This machine's clock may be ahead of Linear's. */
const OVERLAP = 5 * 60_000

/** Keeps the selected teams of a workspace, and the issues of its views, up to date. */
export class LinearIntegration extends Runner {
  override readonly name = IntegrationType.LINEAR
  override readonly runInterval = 180_000
  /** The end of each integration's line of loads. */
  private readonly turns = new Map<string, Promise<unknown>>()
  private readonly failedAt = new Map<string, number>()

  override readonly operations: RunnerOperations = {
    'linear initialize integration': ({ integration }) =>
      toAnswer(this.inTurn(integration, stored => this.initializeIntegration(stored)).then(() => true)),
    'linear prepare team data': ({ integration, teams }) =>
      void toAnswer(this.inTurn(integration, stored => this.prepareTeamsData(stored, teams.map(remoteIdOf)))),
    'linear load views issues': async ({ integration, views }) =>
      void (await toAnswer(this.inTurn(integration, stored => this.loadViewsIssues(stored, views)))),
    'linear get view preview issues': ({ integration, view }) =>
      toAnswer(this.controller(integration).getIssuesPreview(view)),
    'linear get issue': ({ integration, ...lookup }) => toAnswer(this.getIssue(integration, lookup)),
    'linear search issues': ({ integration, query, filter }) =>
      toAnswer(this.controller(integration).searchIssues(query, filter)),
    'linear get comments and history': ({ integration, issueId, teamId }) =>
      toAnswer(this.controller(integration).getCommentsAndHistory(issueId, teamId)),
    'linear update issue': async ({ integration, issueId, payload }) => {
      const failures = await failuresOf(async () => {
        if (!(await this.controller(integration).updateIssue(issueId, payload))) throw new Error('It was not taken')
      })
      if (failures.includes('unauthorized')) await this.tell(integration, failures)
      return failures.length === 0
    },
  }

  override shouldRun({ id, lastRunTimestamp }: Integration): boolean {
    return Date.now() - Math.max(timeOfRun(lastRunTimestamp), timeOfRun(this.failedAt.get(id))) >= this.runInterval
  }

  override execute(integration: Integration): Promise<void> {
    return this.run(integration)
  }

  /** Who asks again is to see that something happens, though it may fail as before. */
  override async manualExecute(integration: Integration): Promise<void> {
    if (integration.failure)
      await this.saveFields(integration, { failure: null, ...(lacksTeam(integration) && { lastRunTimestamp: 0 }) })
    await this.run(integration)
  }

  protected override run(integration: Integration): Promise<void> {
    return this.inTurn(integration, stored => this.fetchUpdates(stored))
  }

  /** What fails stops nothing else. The time moves on only when all is there, so the next run asks for it again. */
  private async fetchUpdates(stored: LinearIntegrationRecord): Promise<void> {
    const startedAt = Date.now()
    const since = timeOfRun(stored.lastRunTimestamp)
    const changed = since > 0 ? { updatedAt: { gte: new Date(since - OVERLAP).toISOString() } } : {}
    let integration = stored
    const failures = await failuresOf(async () => {
      if (since > 0 && stored.data.organization) await this.controller(stored).loadAllTeams()
      else integration = await this.initializeIntegration(stored)
    })
    if (!failures.includes('unauthorized')) {
      const controller = this.controller(integration)
      for (const team of controller.prepareTeams())
        failures.push(...(await this.loadTeamMetadata(integration, team, changed)))
      failures.push(...(await failuresOf(() => controller.fetchIssueUpdates(changed.updatedAt?.gte))))
    }
    // A team that is gone has nothing to wait for. Should it be back, the next run is to ask for everything.
    const isWhole = failures.every(reason => reason === 'no team')
    const isBack = lacksTeam(stored) && failures.length === 0
    await this.tell(stored, failures, isWhole ? (isBack ? 0 : startedAt) : undefined)
  }

  private async initializeIntegration(stored: LinearIntegrationRecord): Promise<LinearIntegrationRecord> {
    const asker = this.controller(stored)
    const [myself, organization] = await Promise.all([asker.getMyself(), asker.getOrganization()])
    // Only these: teams and views may have been chosen meanwhile.
    await this.saveFields(stored, { data: { myself, organization } })
    const integration = { ...stored, data: { ...stored.data, myself, organization } }
    const controller = this.controller(integration)
    await Promise.all([controller.loadAllTeams(), controller.loadAllPriorities()])
    return integration
  }

  /** Until the teams are whole, the next run is told to ask for everything: this load may fail, or be cut off. */
  private async prepareTeamsData(integration: LinearIntegrationRecord, teams: string[]): Promise<void> {
    await this.saveFields(integration, { lastRunTimestamp: 0 })
    const failures: LinearFailureReason[] = []
    for (const team of teams) failures.push(...(await this.loadTeamMetadata(integration, team)))
    await this.tell(integration, failures, failures.length === 0 ? integration.lastRunTimestamp : 0)
  }

  private async loadViewsIssues(integration: LinearIntegrationRecord, asked: { id: string }[]): Promise<void> {
    const views = (integration.data.views ?? []).filter(view => !view.editing && asked.some(({ id }) => id === view.id))
    const failures: LinearFailureReason[] = []
    for (const view of views)
      failures.push(...(await failuresOf(() => this.controller(integration).loadViewIssues(view))))
    if (failures.length > 0) await this.tell(integration, failures, 0)
  }

  private loadTeamMetadata(
    integration: LinearIntegrationRecord,
    teamId: string,
    changed: LinearFilter = {},
  ): Promise<LinearFailureReason[]> {
    const controller = this.controller(integration)
    return failuresOf(
      // All: who joins a team has not changed by that.
      () => controller.getPaginatedUsers(teamId, {}),
      () => controller.getPaginatedStates(teamId),
      () => controller.getPaginatedProjects(teamId, changed),
      () => controller.getPaginatedLabels(teamId, changed),
      () => controller.getPaginatedLabels(null, changed),
      () => controller.getPaginatedCycles(teamId, changed),
    )
  }

  private async getIssue(
    integration: LinearIntegrationRecord,
    lookup: LinearIssueLookup,
  ): Promise<LinearIssueRecord | null> {
    const controller = this.controller(integration)
    const found = await controller.getIssue(lookup)
    if (!found) return null
    const [parent, children] = await Promise.all([
      found.parent ? controller.getIssue({ issueId: remoteIdOf(found.parent) }) : null,
      controller.getIssues({ parent: { id: { eq: remoteIdOf(found.id) } } }),
    ])
    const issue = { ...found, children: children.map(({ id }) => id) }
    const storage = this.storageOf(integration)
    const moved = (await controller.listStored([issue])).filter(({ id }) => id !== issue.id)
    await storage.save([issue, ...(parent ? [parent] : []), ...children], moved)
    // One of a team that is not selected needs its state and its people too.
    if ((await storage.listByIds([issue.state])).length === 0)
      await this.loadTeamMetadata(integration, remoteIdOf(issue.team))
    return issue
  }

  private async tell(
    integration: Integration,
    failures: LinearFailureReason[],
    lastRunTimestamp?: number | null,
  ): Promise<void> {
    const isShutOut = failures.includes('unauthorized')
    const reason = isShutOut ? 'unauthorized' : failures[0]
    // Where there is no line to Linear, the next try costs it nothing.
    if (reason && reason !== 'unreachable') this.failedAt.set(integration.id, Date.now())
    await this.saveFields(integration, {
      ...(lastRunTimestamp !== undefined && { lastRunTimestamp }),
      failure: reason ? linearFailureTexts[reason] : null,
      authStatus: isShutOut ? IntegrationAuthStatus.UNAUTHORIZED : IntegrationAuthStatus.AUTHORIZED,
    })
  }

  /** Teams come before their views. No run moves the time past a failed load. Each sees the record as it is then. */
  private inTurn(
    { id, vaultId }: Integration,
    work: (stored: LinearIntegrationRecord) => Promise<unknown>,
  ): Promise<void> {
    const read = () => this.records<LinearIntegrationRecord>('integrations', { vaultId }).retrieve(id)
    const turn = (this.turns.get(id) ?? Promise.resolve()).then(async () => {
      const stored = await read()
      if (!stored) return
      await work(stored)
      await this.removeTeams(stored, difference(stored.data.teams, (await read())?.data.teams ?? []))
    })
    this.turns.set(id, Promise.allSettled([turn]))
    return turn
  }

  /** Of a team that is given up during a load, the database has removed only what was there by then. */
  private async removeTeams(integration: LinearIntegrationRecord, teams: string[]): Promise<void> {
    if (teams.length === 0) return
    const teamIds = teams.map(remoteIdOf)
    const items = this.records(ITEMS, integration)
    const isOfTeam = ({ id }: { id: string }) => teamIds.includes(parseId(id).teamId ?? '')
    await items.deleteAll((await items.listOfIntegration(integration.id)).filter(isOfTeam))
  }

  private controller(integration: LinearIntegrationRecord): LinearController {
    return new LinearController(this.context, integration, this.storageOf(integration))
  }

  private storageOf(integration: Integration): LinearStorage {
    return {
      save: (toSave, toDelete = []) => this.storeItems(ITEMS, integration, { toSave, toDelete }),
      listByIds: ids => this.records(ITEMS, integration).listByIds(ids),
    }
  }
}

function lacksTeam({ failure }: Integration): boolean {
  return failure === linearFailureTexts['no team']
}

/** Does all of it side by side, whatever fails. */
async function failuresOf(...loads: (() => Promise<void>)[]): Promise<LinearFailureReason[]> {
  const results = await Promise.allSettled(loads.map(load => load()))
  const errors = results.flatMap(result => (result.status === 'rejected' ? [result.reason as unknown] : []))
  for (const error of errors) console.warn('A request to Linear failed', error)
  return errors.map(reasonOf)
}
