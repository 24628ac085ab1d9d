import { IntegrationType } from '@/shared/constants'
import {
  enabledProjects,
  getCredentials,
  siteOf,
  type ChosenJiraProject,
  type JiraComment,
  type JiraIntegrationRecord,
  type JiraIssueRecord,
  type JiraIssueRequest,
} from '@/shared/jira'
import type { Integration } from '@/shared/records'
import { SharedWork } from '@/shared/timing'
import type { RunnerOperations } from '../Runner'
import { TrackerRunner } from '../TrackerRunner'
import { ClosedProjects } from './ClosedProjects'
import { IssueEdits } from './IssueEdits'
import { IssueRetrieval } from './IssueRetrieval'
import { JiraAccess, JiraFailure, UNREACHABLE } from './JiraAccess'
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
export class JiraProcessor extends TrackerRunner<JiraIntegrationRecord> {
  override readonly name = IntegrationType.JIRA
  override readonly runInterval = 10 * 60_000
  override readonly operations: RunnerOperations = {
    'jira integration get metadata': ({ config }) => this.inSight(config, () => this.initialize(config)),
    'jira integration initialize': ({ config, projects, initial }) =>
      this.inSight(config, () => this._execute(config, projects, initial)),
    'jira integration get issue': request => this.getIssue(request),
    'jira integration get comments': ({ integration, key }) => this.getComments(integration, key),
    'jira integration save issue': change => this.edits.save(change),
    'jira integration watch emit': ({ vaultId }) => this.watch(vaultId),
  }

  private readonly access = new JiraAccess(this.context, this.clock)
  private readonly requests = new SharedWork<void>()
  private readonly edits = new IssueEdits(this.context, this.access, config => this.createJiraIntegration(config))

  protected run(account: JiraIntegrationRecord): Promise<void> {
    return this.update(account, async controller => {
      await controller.loadMetadata()
      await this.load(controller, enabledProjects(await controller.stored.read()))
    })
  }

  /** Everything anew: account, projects and priorities, then the chosen projects. */
  private initialize(config: Config): Promise<void> {
    return this.requests.run(`${config.id} all`, async () => {
      const stored = new StoredIntegration(this.context, config)
      await stored.beginLoads(enabledProjects(await stored.read()).map(({ id }) => id))
      await this.runInTurn(config, account =>
        this.update(account, async controller => {
          await controller.loadMetadata()
          await this.load(controller, [])
        }),
      )
    })
  }

  /** No projects stands for all that are chosen. */
  private _execute(config: Config, projects: { id: string }[], initial: boolean): Promise<void> {
    const ids = projects.map(({ id }) => id).sort()
    return this.requests.run(`${config.id} ${initial} ${ids.join()}`, async () => {
      const stored = new StoredIntegration(this.context, config)
      const chosen = enabledProjects(await stored.read())
      const asked = chosen.filter(({ id }) => ids.length === 0 || ids.includes(id))
      if (initial) await stored.beginLoads(asked.map(({ id }) => id))
      await this.runInTurn(config, account =>
        this.update(account, async controller => {
          if (!initial) await controller.loadMetadata()
          await this.load(controller, initial ? [] : asked)
        }),
      )
    })
  }

  private async update(account: Config, work: (controller: JiraController) => Promise<void>): Promise<void> {
    const controller = await this.createJiraIntegration(account, SECONDS_FOR_CONNECTION)
    if (!controller) throw new JiraFailure(UNREACHABLE)
    await this.edits.settleLeft(controller)
    await work(controller).catch((error: unknown) => {
      if (error instanceof JiraFailure) throw error
      console.warn(`The run of integration ${account.id} broke off`, error)
      throw new JiraFailure(UNREACHABLE)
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

  private async watch(vaultId: string): Promise<void> {
    await this.requests.run(`${vaultId} watch`, () => new Promise(resolve => setTimeout(resolve, WATCH_DELAY)))
    const integrations = await this.records<Integration>('integrations', { vaultId }).list()
    for (const integration of integrations) {
      if (integration.type === this.name && integration.authStatus !== 'unauthorized') await this.execute(integration)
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
