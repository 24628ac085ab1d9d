import { difference, intersection, isMatch } from 'lodash-es'
import { IntegrationType } from '@/shared/constants'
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
  type LinearIssueUpdate,
} from '@/shared/linear'
import type { Integration } from '@/shared/records'
import { KeyedQueue } from '@/shared/timing'
import { SourceFailure, type RunnerOperations } from '../Runner'
import { timeOfRun } from '../timeOfRun'
import { readWhenBack } from '../readWhenBack'
import { TrackerRunner } from '../TrackerRunner'
import { LinearController, type LinearItem } from './LinearController'

/** Milliseconds. This machine's clock may be ahead of Linear's. */
const OVERLAP = 5 * 60_000

/** Keeps the selected teams of a workspace, and the issues of its views, up to date. */
export class LinearIntegration extends TrackerRunner<LinearIntegrationRecord> {
  override readonly name = IntegrationType.LINEAR
  override readonly runInterval = 180_000

  /** Edits of one issue are sent one after the other. */
  private readonly edits = new KeyedQueue()

  override readonly operations: RunnerOperations = {
    'linear initialize integration': ({ integration }) =>
      toAnswer(this.inTurn(integration, stored => this.initializeIntegration(stored)).then(() => true)),
    'linear prepare team data': ({ integration, teams }) =>
      void this.runInTurn(integration, stored => this.prepareTeamsData(stored, teams.map(remoteIdOf))),
    // Who names no view only waits for its turn, which tells nothing about the account.
    'linear load views issues': ({ integration, views }) =>
      views.length > 0
        ? this.runInTurn(integration, stored => this.loadViewsIssues(stored, views))
        : this.inTurn(integration, () => Promise.resolve()),
    'linear get view preview issues': ({ integration, view }) =>
      toAnswer(this.controller(integration).getIssuesPreview(view)),
    'linear get issue': ({ integration, ...lookup }) => toAnswer(this.getIssue(integration, lookup)),
    'linear search issues': ({ integration, query, filter }) =>
      toAnswer(this.controller(integration).searchIssues(query, filter)),
    'linear get comments and history': ({ integration, issueId, teamId }) =>
      toAnswer(this.controller(integration).getCommentsAndHistory(issueId, teamId)),
    'linear update issue': ({ integration, issueId, payload }) =>
      this.edits.run(issueId, isLast => this.updateIssue(integration, issueId, payload, isLast)),
  }

  /** After a team was missing, everything is asked for again, in case it is back. */
  override async manualExecute(integration: Integration): Promise<void> {
    if (lacksTeam(integration)) await this.saveFields(integration, { lastRunTimestamp: 0 })
    await super.manualExecute(integration)
  }

  /**
   * One failure does not stop the rest. The time of the last run moves on only when everything is there, so the next
   * run asks again.
   */
  protected async run(stored: LinearIntegrationRecord): Promise<void> {
    let integration = stored
    const failures = await failuresOf(async () => {
      if (stored.lastRunTimestamp && stored.data.organization) await this.controller(stored).loadAllTeams()
      else integration = await this.initializeIntegration(stored)
    })
    const startedAt = this.clock.now()
    const since = timeOfRun(stored.lastRunTimestamp, startedAt)
    const changed = since > 0 ? { updatedAt: { gte: new Date(since - OVERLAP).toISOString() } } : {}
    if (!failures.includes('unauthorized')) {
      const controller = this.controller(integration)
      for (const team of controller.prepareTeams())
        failures.push(...(await this.loadTeamMetadata(integration, team, changed)))
      failures.push(...(await failuresOf(() => controller.fetchIssueUpdates(changed.updatedAt?.gte))))
      failures.push(...(await failuresOf(() => controller.findMissingIssues())))
      const readOthers = () => this.onceAnHour(stored, () => controller.readOthersAgain())
      failures.push(...(await failuresOf(readOthers)))
    }
    // A team that is gone need not hold up the time. When it is back, the next run asks for everything.
    const isWhole = failures.every(reason => reason === 'no team')
    const isBack = lacksTeam(stored) && failures.length === 0
    if (isWhole) await this.saveFields(stored, { lastRunTimestamp: isBack ? 0 : startedAt })
    tell(failures)
  }

  private async initializeIntegration(stored: LinearIntegrationRecord): Promise<LinearIntegrationRecord> {
    const asker = this.controller(stored)
    const [myself, organization] = await Promise.all([asker.getMyself(), asker.getOrganization()])
    // Only these two fields are saved, since the person may have chosen other teams and views meanwhile.
    await this.saveFields(stored, { data: { myself, organization } })
    const integration = { ...stored, data: { ...stored.data, myself, organization } }
    const controller = this.controller(integration)
    await Promise.all([controller.loadAllTeams(), controller.loadAllPriorities()])
    return integration
  }

  /**
   * Loads what newly selected teams need. Until that is done, the next run is told to ask for everything, in case this
   * load fails or is cut off.
   */
  private async prepareTeamsData(integration: LinearIntegrationRecord, teams: string[]): Promise<void> {
    await this.saveFields(integration, { lastRunTimestamp: 0 })
    const failures: LinearFailureReason[] = []
    for (const team of teams) failures.push(...(await this.loadTeamMetadata(integration, team)))
    tell(failures)
    await this.saveFields(integration, { lastRunTimestamp: integration.lastRunTimestamp })
  }

  private async loadViewsIssues(integration: LinearIntegrationRecord, asked: { id: string }[]): Promise<void> {
    const views = (integration.data.views ?? []).filter(view => !view.editing && asked.some(({ id }) => id === view.id))
    const failures: LinearFailureReason[] = []
    for (const view of views)
      failures.push(...(await failuresOf(() => this.controller(integration).loadViewIssues(view))))
    if (failures.length > 0) await this.saveFields(integration, { lastRunTimestamp: 0 })
    tell(failures)
  }

  private loadTeamMetadata(
    integration: LinearIntegrationRecord,
    teamId: string,
    changed: LinearFilter = {},
  ): Promise<LinearFailureReason[]> {
    const controller = this.controller(integration)
    return failuresOf(
      // Always all people: whoever joins a team has not changed by that.
      () => controller.getPaginatedUsers(teamId, {}),
      () => controller.getPaginatedStates(teamId),
      () => controller.getPaginatedProjects(teamId, changed),
      () => controller.getPaginatedLabels(teamId, changed),
      () => controller.getPaginatedLabels(null, changed),
      () => controller.getPaginatedCycles(teamId, changed),
    )
  }

  /**
   * Sends a change to Linear. The answer can be lost on its way back, so the issue is read again to see whether Linear
   * has taken the change.
   */
  private async updateIssue(
    integration: LinearIntegrationRecord,
    issueId: string,
    update: LinearIssueUpdate,
    isLast: () => boolean,
  ): Promise<boolean> {
    const controller = this.controller(integration)
    let isTaken = false
    const failures = await failuresOf(async () => {
      isTaken = await controller.updateIssue(issueId, update)
    })
    if (failures.includes('unauthorized')) await this.markRefused(integration)
    const isSilence = (error: unknown) => reasonOf(error) === 'unreachable'
    const issue = await readWhenBack(() => controller.getIssue({ issueId }), isSilence).catch(() => null)
    // Before the last edit, this would hide the changes that wait.
    if (issue && isLast()) await this.items<LinearItem>(integration).store([issue])
    return isTaken || (issue !== null && hasTaken(issue, update))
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
    const items = this.items<LinearItem>(integration)
    const moved = (await controller.listStored([issue])).filter(({ id }) => id !== issue.id)
    await items.store([issue, ...(parent ? [parent] : []), ...children], moved)
    // The issue is of a team that is not selected, so its states and people have to be loaded too.
    if ((await items.listByIds([issue.state])).length === 0)
      await this.loadTeamMetadata(integration, remoteIdOf(issue.team))
    return issue
  }

  protected override inTurn(
    integration: Integration,
    work: (stored: LinearIntegrationRecord) => Promise<unknown>,
  ): Promise<void> {
    return super.inTurn(integration, async stored => {
      await work(stored)
      const now = await this.records<LinearIntegrationRecord>('integrations', stored).retrieve(stored.id)
      await this.removeTeams(stored, difference(stored.data.teams, now?.data.teams ?? []))
    })
  }

  /**
   * When a team is given up, the database removes its items. Here those are removed that a load has stored after that.
   */
  private async removeTeams(integration: LinearIntegrationRecord, teams: string[]): Promise<void> {
    if (teams.length === 0) return
    const teamIds = teams.map(remoteIdOf)
    const items = this.items(integration)
    const isOfTeam = ({ id }: { id: string }) => teamIds.includes(parseId(id).teamId ?? '')
    await items.deleteAll((await items.listOwn()).filter(isOfTeam))
  }

  private controller(integration: LinearIntegrationRecord): LinearController {
    return new LinearController(this.context, integration, this.items(integration), this.clock)
  }
}

function hasTaken(issue: LinearIssueRecord, update: LinearIssueUpdate): boolean {
  const { addedLabelIds = [], removedLabelIds = [], ...fields } = update
  const labels = issue.labels.map(remoteIdOf)
  const now: typeof fields = {
    stateId: remoteIdOf(issue.state),
    priority: Number(remoteIdOf(issue.priority)),
    assigneeId: issue.assignee && remoteIdOf(issue.assignee),
    projectId: issue.project && remoteIdOf(issue.project),
    cycleId: issue.cycle && remoteIdOf(issue.cycle),
  }
  return (
    isMatch(now, fields) &&
    difference(addedLabelIds, labels).length === 0 &&
    intersection(removedLabelIds, labels).length === 0
  )
}

/** Ends a run with the most important of its failures. */
function tell(failures: LinearFailureReason[]): void {
  const reason = failures.includes('unauthorized') ? 'unauthorized' : failures[0]
  if (!reason) return
  throw new SourceFailure(
    linearFailureTexts[reason],
    reason === 'unauthorized' || reason === 'unreachable' ? reason : undefined,
  )
}

function lacksTeam({ failure }: Integration): boolean {
  return failure === linearFailureTexts['no team']
}

/** Does all loads side by side, and answers the reasons of those that failed. */
async function failuresOf(...loads: (() => Promise<void>)[]): Promise<LinearFailureReason[]> {
  const results = await Promise.allSettled(loads.map(load => load()))
  const errors = results.flatMap(result => (result.status === 'rejected' ? [result.reason as unknown] : []))
  for (const error of errors) console.warn('A request to Linear failed', error)
  return errors.map(reasonOf)
}
