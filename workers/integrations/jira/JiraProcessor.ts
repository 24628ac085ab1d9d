/*
 * Answers requests about Jira integrations and loads an account's projects in its regular run.
 * Loading goes through update, which connects, settles the edits that were left, and only then
 * starts the work; loadProjects then fetches changes and finishes the first loads that are owed.
 * What is owed is kept in StoredIntegration, so requested first loads are noted there before they
 * wait for their turn. Reading a single issue or its comments skips that path, waits only briefly
 * for a connection, and gives an empty answer when none comes.
 */
import { IntegrationType } from '@/shared/constants'
import {
  enabledProjects,
  type JiraComment,
  type JiraIntegrationRecord,
  type JiraIssueRecord,
  type JiraIssueRequest,
} from '@/shared/jira'
import type { Integration } from '@/shared/records'
import { SharedWork } from '@/shared/timing'
import type { RunnerOperations } from '../Runner'
import { TrackerRunner } from '../TrackerRunner'
import { connectJira } from './connectJira'
import { IssueEdits } from './IssueEdits'
import { JiraAccess, JiraFailure, UNREACHABLE } from './JiraAccess'
import type { JiraController } from './JiraController'
import { loadProjects } from './loadProjects'
import { StoredIntegration } from './StoredIntegration'

type Config = Pick<Integration, 'id' | 'vaultId'>

const MOST_COMMENTS = 500
const WATCH_DELAY = 3000
/**
 * connectJira looks once a second, so 20 allows 21 looks with 20 pauses between them before it
 * gives up.
 */
const SECONDS_FOR_CONNECTION = 20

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
  /**
   * Takes access, so it has to be declared after it: fields are set in the order they are written.
   */
  private readonly edits = new IssueEdits(this.context, this.access)

  protected run(account: JiraIntegrationRecord): Promise<void> {
    return this.update(account, async controller => {
      await controller.loadMetadata()
      const chosen = enabledProjects(await controller.stored.read())
      try {
        await loadProjects(controller, chosen)
      } finally {
        // Runs even when the loading above throws; an error from here would then replace the first
        // one.
        await this.onceAnHour(account, () => controller.readOthersAgain(chosen))
      }
    })
  }

  /** Loads everything anew: account, projects and priorities, then the chosen projects. */
  private initialize(config: Config): Promise<void> {
    return this.requests.run(`${config.id} all`, async () => {
      const stored = new StoredIntegration(this.context, config)
      // Noted before the turn comes, so that a load cut short is still owed. Each chosen project
      // starts again with empty progress.
      await stored.beginLoads(enabledProjects(await stored.read()).map(({ id }) => id))
      await this.runInTurn(config, account =>
        this.update(account, async controller => {
          await controller.loadMetadata()
          // No changes are asked for: the projects noted above are owed, and loadProjects finds
          // them by that.
          await loadProjects(controller, [])
        }),
      )
    })
  }

  /** An empty list of projects stands for all that are chosen. */
  private _execute(config: Config, projects: { id: string }[], initial: boolean): Promise<void> {
    // Sorted, so that the same projects in another order make the same key: 9 and 7 give "7,9"
    // just as 7 and 9 do.
    const ids = projects.map(({ id }) => id).sort()
    return this.requests.run(`${config.id} ${initial} ${ids.join()}`, async () => {
      const stored = new StoredIntegration(this.context, config)
      const chosen = enabledProjects(await stored.read())
      // Projects that are not chosen drop out: asked for 7 and 9 with only 7 chosen, it loads 7.
      const asked = chosen.filter(({ id }) => ids.length === 0 || ids.includes(id))
      if (initial) await stored.beginLoads(asked.map(({ id }) => id))
      await this.runInTurn(config, account =>
        this.update(account, async controller => {
          if (!initial) await controller.loadMetadata()
          await loadProjects(controller, initial ? [] : asked)
        }),
      )
    })
  }

  private async update(account: Config, work: (controller: JiraController) => Promise<void>): Promise<void> {
    const controller = await connectJira(this.context, this.access, account, SECONDS_FOR_CONNECTION)
    if (!controller) throw new JiraFailure(UNREACHABLE)
    await this.edits.settleLeft(controller)
    // A JiraFailure passes through as it is; anything else is logged and reaches the caller as
    // UNREACHABLE.
    await work(controller).catch((error: unknown) => {
      if (error instanceof JiraFailure) throw error
      console.warn(`The run of integration ${account.id} broke off`, error)
      throw new JiraFailure(UNREACHABLE)
    })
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
    const controller = await connectJira(this.context, this.access, integration)
    if (!controller) return {}
    // Undefined marks a failed search and leads to an empty answer, while a null from findIssue is
    // passed on as it is.
    const issue = await controller.findIssue(key).catch(() => undefined)
    if (!issue) return issue === null ? { issue } : {}
    const place = project ?? controller.projectOf(issue)

    // A subtask that fails is left out, and failed users or statuses do not stop the issue; both
    // are awaited before it is saved.
    const [subtasks] = await Promise.all([
      Promise.all((issue.fields.subtasks ?? []).map(subtask => controller.getIssue(subtask.key).catch(() => []))),
      Promise.allSettled([
        ...(options?.fetchUsers ? [controller.loadUsers(place)] : []),
        ...(options?.fetchStatuses ? [controller.loadStatuses(place)] : []),
      ]),
    ])
    // The issue goes first, since the first record that comes back is the answer.
    const [record] = await controller.saveIssues(place.id, [issue, ...subtasks.flat()])
    return { issue: record }
  }

  private async getComments(config: Config, issueId: string): Promise<{ comments?: JiraComment[] }> {
    const controller = await connectJira(this.context, this.access, config)
    if (!controller) return {}
    const asked = { issueId, startAt: 0, maxResults: MOST_COMMENTS }
    return this.access.ask(controller.stored, 'jira integration get comments', asked).catch(() => ({}))
  }
}
