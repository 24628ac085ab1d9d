import { IntegrationType } from '@/shared/constants'
import {
  enabledProjects,
  getCredentials,
  siteOf,
  type ChosenJiraProject,
  type JiraComment,
  type JiraIssueRecord,
  type JiraIssueRequest,
} from '@/shared/jira'
import type { Integration } from '@/shared/records'
import { KeyedQueue, SharedWork } from '@/shared/timing'
import { Runner, type RunnerOperations } from '../Runner'
import { timeOfRun } from '../timeOfRun'
import { ClosedProjects } from './ClosedProjects'
import { IssueEdits } from './IssueEdits'
import { IssueRetrieval } from './IssueRetrieval'
import { failureText, JiraAccess, UNREACHABLE } from './JiraAccess'
import { JiraController } from './JiraController'
import { StoredIntegration } from './StoredIntegration'

type Config = Pick<Integration, 'id' | 'vaultId'>

const MOST_COMMENTS = 500
const WATCH_DELAY = 3000
/** A vault is connected a moment after the start, and may lose its line for as long. */
const SECONDS_FOR_CONNECTION = 20
/** For somebody who looks on. */
const SHORT_WAIT = 5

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
    'jira integration save issue': change => this.edits.save(change),
    'jira integration watch emit': ({ vaultId }) => this.watch(vaultId),
  }

  private readonly access = new JiraAccess(this.context)
  private readonly requests = new SharedWork<void>()
  private readonly turns = new KeyedQueue()
  private readonly triedAt = new Map<string, number>()
  private readonly edits = new IssueEdits(this.context, this.access, config => this.createJiraIntegration(config))

  /** The time of the last run does not move after a failure, and stands still without projects. */
  override shouldRun(integration: Integration): boolean {
    const wasTried = Date.now() - timeOfRun(this.triedAt.get(integration.id)) < this.runInterval
    return integration.authStatus !== 'unauthorized' && !wasTried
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
      await this.edits.settleLeft(controller)
      const failure = await work(controller).then(
        () => null,
        (error: unknown) => {
          console.warn(`The run of integration ${config.id} failed`, error)
          return failureText(error)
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
      if (integration.type === this.name && integration.authStatus !== 'unauthorized') await this.run(integration)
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
    const issue = await controller.findIssue(key).catch(() => undefined)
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
