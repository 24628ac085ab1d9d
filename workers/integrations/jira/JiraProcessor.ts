import { IntegrationType } from '@/shared/constants'
import {
  enabledProjects,
  getCredentials,
  JIRA_EDIT_REFUSED,
  siteOf,
  type ChosenJiraProject,
  type JiraComment,
  type JiraIssueChange,
  type JiraIssueRecord,
  type JiraIssueRequest,
  type RemoteJiraIssue,
} from '@/shared/jira'
import type { Integration } from '@/shared/records'
import { Runner, type RunnerOperations } from '../Runner'
import { ClosedProjects } from './ClosedProjects'
import { IssueRetrieval } from './IssueRetrieval'
import { JiraAccess, JiraFailure, UNREACHABLE } from './JiraAccess'
import { JiraController } from './JiraController'
import { SharedWork } from './SharedWork'
import { StoredIntegration } from './StoredIntegration'
import { toJiraEdit } from './toJiraEdit'
import { Turns } from './Turns'

type Config = Pick<Integration, 'id' | 'vaultId'>

const MOST_COMMENTS = 500
const WATCH_DELAY = 3000
/** A vault is connected a moment after the start, and may lose its line for as long. */
const SECONDS_FOR_CONNECTION = 20
/** For somebody who looks on. */
const SHORT_WAIT = 5
/** An edit is up to three requests, and one that is given up on may still be made. */
const EDIT_TIMEOUT = 100_000

/** Mirrors the chosen projects of a Jira site, and takes the edits of their issues there. */
export class JiraProcessor extends Runner {
  override readonly name = IntegrationType.JIRA
  override readonly runInterval = 10 * 60_000
  override readonly operations: RunnerOperations = {
    'jira integration get metadata': ({ config }) => this.runInSight(config, () => this.initialize(config)),
    'jira integration initialize': ({ config, projects, initial }) =>
      this.runInSight(config, () => this._execute(config, projects, initial)),
    'jira integration get issue': request => this.getIssue(request),
    'jira integration get comments': ({ integration, key }) => this.getComments(integration, key),
    'jira integration save issue': change => this.saveTask(change),
    'jira integration watch emit': ({ vaultId }) => this.watch(vaultId),
  }

  private readonly access = new JiraAccess(this.context)
  private readonly requests = new SharedWork<void>()
  private readonly turns = new Turns()
  private readonly triedAt = new Map<string, number>()
  /** How an issue last stood at Jira, while edits of it wait. Each of those knows only the edit before it. */
  private readonly confirmed = new Map<string, JiraIssueRecord>()

  /** The time of the last run does not move after a failure, and stands still without projects. */
  override shouldRun(integration: Integration): boolean {
    const wasTried = Date.now() - (this.triedAt.get(integration.id) ?? 0) < this.runInterval
    return integration.authStatus === 'authorized' && !wasTried
  }

  override execute(integration: Integration): Promise<void> {
    return this.run(integration)
  }

  override manualExecute(integration: Integration): Promise<void> {
    return this.run(integration)
  }

  protected run(integration: Integration): Promise<void> {
    return this._execute(integration, [], false)
  }

  /** Who asks is to see that something happens, though it may fail as before, or find no line to Jira at all. */
  private async runInSight(config: Config, run: () => Promise<void>): Promise<void> {
    const stored = new StoredIntegration(this.context, config)
    await stored.updateLoads(() => ({ failure: null }))
    await run()
    if (!(await this.createJiraIntegration(config, 0))) await stored.updateLoads(() => ({ failure: UNREACHABLE }))
  }

  /** Everything anew: account, projects and priorities, then the chosen projects. */
  private initialize(config: Config): Promise<void> {
    return this.requests.run(`${config.id} all`, async () => {
      const stored = new StoredIntegration(this.context, config)
      await stored.beginLoads(enabledProjects(await stored.read()).map(({ id }) => id))
      await this.inTurn(config, async controller => {
        await controller.loadMetadata()
        await this.load(controller, [])
      })
    })
  }

  /** No projects stands for all that are chosen. */
  private _execute(config: Config, projects: { id: string }[], initial: boolean): Promise<void> {
    const ids = projects.map(({ id }) => id).sort()
    return this.requests.run(`${config.id} ${initial} ${ids.join()}`, async () => {
      const stored = new StoredIntegration(this.context, config)
      const chosen = enabledProjects(await stored.read())
      const asked = chosen.filter(({ id }) => ids.length === 0 || ids.includes(id))
      const hasRun = Boolean((await stored.readLoads()).lastRunTimestamp)
      if (initial || !hasRun) await stored.beginLoads((hasRun ? asked : chosen).map(({ id }) => id))
      await this.inTurn(config, async controller => {
        if (!initial) await controller.loadMetadata()
        await this.load(controller, initial || !hasRun ? [] : asked)
      })
    })
  }

  /** The changes of these projects, and then whatever first loads are owed. */
  private async load(controller: JiraController, changed: ChosenJiraProject[]): Promise<void> {
    const integration = await controller.stored.read()
    const owed = (await controller.stored.readLoads()).updateProgress
    const projects = enabledProjects(integration).filter(
      ({ id }) => owed?.[id] || changed.some(project => project.id === id),
    )
    if (projects.length === 0 && !owed) return

    const closed = new ClosedProjects(controller)
    // An issue is listed only with its status, so no load counts as done without them. People may come later.
    const goOn = (error: unknown) => console.warn('The people of a project were not read', error)
    await Promise.all(
      projects.flatMap(project => [
        closed.unlessClosed(project, () => controller.loadStatuses(project)),
        controller.loadUsers(project).catch(goOn),
      ]),
    )
    const retrieval = new IssueRetrieval(controller, await controller.getMyself(), closed)
    if (changed.length > 0) await retrieval.retrieveChanges(changed)
    await retrieval.finishFirstLoads()
    closed.tell()
  }

  /** One run of an integration at a time. The screens are told why it failed. */
  private inTurn(config: Config, work: (controller: JiraController) => Promise<void>): Promise<void> {
    return this.turns.run(config.id, async () => {
      const controller = await this.createJiraIntegration(config, SECONDS_FOR_CONNECTION)
      if (!controller) return
      this.triedAt.set(config.id, Date.now())
      const edits = (await controller.stored.readLoads()).edits ?? []
      for (const id of edits.filter(edited => !this.turns.has(edited)))
        this.settleEdit(controller, id).catch((error: unknown) =>
          console.warn(`Issue ${id} is still to be read`, error),
        )
      const failure = await work(controller).then(
        () => null,
        (error: unknown) => {
          console.warn(`The run of integration ${config.id} failed`, error)
          return reasonOf(error)
        },
      )
      // Where there is no line to Jira, the next try costs it nothing.
      if (failure === UNREACHABLE) this.triedAt.delete(config.id)
      await controller.stored.updateLoads(() => ({ failure }))
    })
  }

  private async watch(vaultId: string): Promise<void> {
    await this.requests.run(`${vaultId} watch`, () => new Promise(resolve => setTimeout(resolve, WATCH_DELAY)))
    const integrations = await this.records<Integration>('integrations', { vaultId }).list()
    for (const integration of integrations) {
      if (integration.type === this.name && integration.authStatus === 'authorized') await this.run(integration)
    }
  }

  private async getIssue({
    integration,
    project,
    key,
    options,
  }: JiraIssueRequest): Promise<{ issue?: JiraIssueRecord | null }> {
    const controller = await this.createJiraIntegration(integration)
    if (!controller) return {}
    const issue = await findIssue(controller, key).catch(() => undefined)
    if (!issue) return issue === null ? { issue } : {}

    const [subtasks] = await Promise.all([
      Promise.all((issue.fields.subtasks ?? []).map(subtask => controller.getIssue(subtask.key).catch(() => []))),
      Promise.allSettled([
        ...(options?.fetchUsers ? [controller.loadUsers(project)] : []),
        ...(options?.fetchStatuses ? [controller.loadStatuses(project)] : []),
      ]),
    ])
    const [record] = await controller.saveIssues(project.id, [issue, ...subtasks.flat()])
    return { issue: record }
  }

  private async getComments(config: Config, issueId: string): Promise<{ comments?: JiraComment[] }> {
    const controller = await this.createJiraIntegration(config)
    if (!controller) return {}
    const asked = { issueId, startAt: 0, maxResults: MOST_COMMENTS }
    return this.access.ask(controller.stored, 'jira integration get comments', asked).catch(() => ({}))
  }

  /** The edits of an issue go in their order. Only the last stores Jira's answer: it would hide those that wait. */
  private saveTask(change: JiraIssueChange): Promise<void> {
    const { integration, record, old } = change
    const { key, properties } = record
    return this.turns.run(record.id, async isLast => {
      let confirmed = this.confirmed.get(record.id) ?? old
      const stored = new StoredIntegration(this.context, integration)
      await stored.beginEdit(record.id)
      const controller = await this.createJiraIntegration(integration)
      try {
        if (!controller) throw new JiraFailure(UNREACHABLE)
        const edit = { ...toJiraEdit(change), key }
        const issue = await this.access.ask(controller.stored, 'jira integration save issue', edit, EDIT_TIMEOUT)
        confirmed = record
        if (isLast()) await controller.saveIssues(properties.project, [issue])
      } catch (error) {
        const issue = await controller?.getIssue(key).catch(() => undefined)
        const [saved] = (issue && (await controller?.saveIssues(properties.project, [issue]))) ?? []
        // Jira may have taken the edit, and then not told how the issue is.
        if (!saved || differences(record, saved).length > 0) this.tellRefusal(record, reasonOf(error))
        if (saved) confirmed = saved
        else await this.takeBack(change, confirmed)
      } finally {
        if (isLast()) {
          this.confirmed.delete(record.id)
          await stored.endEdit(record.id)
        } else this.confirmed.set(record.id, confirmed)
      }
    })
  }

  /** The application was closed before Jira had answered an edit, which would pass for done. */
  private settleEdit(controller: JiraController, issueId: string): Promise<void> {
    return this.turns.run(issueId, async isLast => {
      const issues = this.records<JiraIssueRecord>('integrationsData', controller.stored)
      const edited = await issues.retrieve(issueId)
      const found = edited && (await findIssue(controller, edited.key))
      // A new edit ends with the issue as it is then.
      if (!isLast()) return
      if (edited && !found) await issues.save({ id: issueId, isGone: true })
      if (edited && found) {
        const [issue] = await controller.saveIssues(edited.properties.project, [found])
        if (issue && differences(edited, issue).length > 0) this.tellRefusal(edited, 'Jira did not answer in time.')
      }
      await controller.stored.endEdit(issueId)
    })
  }

  private tellRefusal({ key }: JiraIssueRecord, reason: string): void {
    this.context.emit('appEvents', 'emit', { event: JIRA_EDIT_REFUSED, data: { key, reason } })
  }

  /** Where Jira cannot tell how the issue stands. Other edits of it are taken back when their turn comes. */
  private async takeBack({ record, old }: JiraIssueChange, confirmed: JiraIssueRecord): Promise<void> {
    const issues = this.records<JiraIssueRecord>('integrationsData', record)
    const stored = await issues.retrieve(record.id)
    if (!stored) return
    const restored = Object.fromEntries(differences(record, old).map(name => [name, confirmed.properties[name]]))
    await issues.save({ id: record.id, properties: { ...stored.properties, ...restored } })
  }

  /** Null while the vault is offline, or the integration has nothing to work with. */
  private async createJiraIntegration(config: Config, secondsToWait = SHORT_WAIT): Promise<JiraController | null> {
    const { vaultId } = config
    while (!(await this.context.invoke('database', 'database is vault connected', { vaultId }))) {
      if (secondsToWait-- === 0) return null
      await new Promise(resolve => setTimeout(resolve, 1000))
    }
    const stored = new StoredIntegration(this.context, config)
    const integration = await stored.read()
    const site = siteOf(integration)
    return site && getCredentials(integration) ? new JiraController(this.context, this.access, stored, site) : null
  }
}

/** Null when Jira has none by that key. */
function findIssue(controller: JiraController, key: string): Promise<RemoteJiraIssue | null> {
  return controller.getIssue(key).catch((error: unknown) => {
    if (error instanceof JiraFailure && error.status === 404) return null
    throw error
  })
}

/** What can be edited, and is not the same in both. */
function differences({ properties: a }: JiraIssueRecord, { properties: b }: JiraIssueRecord) {
  return (['status', 'assignee', 'priority', 'labels'] as const).filter(name => String(a[name]) !== String(b[name]))
}

function reasonOf(error: unknown): string {
  return error instanceof JiraFailure ? error.message : UNREACHABLE
}
