import { IntegrationType } from '@/shared/constants'
import {
  getRepositoryName,
  GithubLoadingState,
  type GithubAccountIntegration,
  type GithubList,
  type GithubRestAnswer,
} from '@/shared/github'
import { IntegrationAuthStatus } from '@/shared/integrations'
import type { Integration } from '@/shared/records'
import { Runner, SourceFailure, type RunnerOperations } from '../Runner'
import { GithubClient, GithubFailure, type ClientHooks } from './GithubClient'
import { GithubController } from './GithubController'
import { GithubRecords } from './GithubRecords'
import { RepositoryLoad } from './RepositoryLoad'

const asAccount = (integration: Integration) => integration as GithubAccountIntegration

/** Some repositories are closed to the account. */
class NoAccess extends SourceFailure {}

/** Keeps the issues and pull requests of the chosen repositories. */
export class GithubIntegration extends Runner {
  override readonly name = IntegrationType.GITHUB
  /** By account. The time in its record may be that of another device, whose items are not ours. */
  private readonly lastRuns = new Map<string, number>()
  /** The last work on each account's repositories. One after another is what GitHub asks for. */
  private readonly loads = new Map<string, Promise<unknown>>()
  /** By account and repository, to be ended when that is removed. */
  private readonly lastLoads = new Map<string, RepositoryLoad>()

  override readonly operations: RunnerOperations = {
    'github integration initialize': async ({ config }) => {
      await Promise.all([this.loadUserList(config, 'teams'), this.manualExecute(config)])
    },
    'github integration initial load repository': ({ config, id }) =>
      this.report(config, () => this.loadRepositories(config, [id])),
    'github integration remove repository': async ({ config, id }) => {
      await (this.lastLoads.get(config.id + id) ?? this.loadOf(config, id)).remove()
    },
    'github integration load teams': ({ config }) => this.loadUserList(config, 'teams'),
    'github integration load organizations': ({ config }) => this.loadUserList(config, 'organizations'),
    'github integration load repositories': ({ config }) => this.loadUserList(config, 'repositories'),
    'github integration process remote change': async ({ config, obj }) => {
      if (obj) await answer(this.controllerOf(config).processRemoteChange(obj))
    },
    'github integration fetch issue': ({ config, repository, number }) =>
      answer(this.controllerOf(config).fetchIssue(repository, number)),
    'github integration fetch pr': ({ config, repository, number }) =>
      answer(this.controllerOf(config).fetchPullRequest(repository, number)),
    'github integration fetch commit checks': ({ config, repository, commitId, entityId }) =>
      answer(this.controllerOf(config).fetchCommitChecks(repository, commitId, entityId)),
    'github integration fetch commit statuses': ({ config, repository, commitId, entityId }) =>
      answer(this.controllerOf(config).fetchCommitStatuses(repository, commitId, entityId)),
    'github integration fetch timeline': ({ config, repository, pullRequestId, entityId }) =>
      answer(this.controllerOf(config).fetchTimeline(repository, pullRequestId, entityId)),
    'github integration post comment': ({ config, repository, number, body }) =>
      answer(this.controllerOf(config).postComment(repository, number, body)),
  }

  override shouldRun(integration: Integration): boolean {
    const canRun = integration.authStatus !== IntegrationAuthStatus.UNAUTHORIZED && integration.data?.credentials
    return Boolean(canRun) && super.shouldRun({ ...integration, lastRunTimestamp: this.lastRuns.get(integration.id) })
  }

  protected async run(integration: Integration): Promise<Partial<Integration>> {
    const startedAt = Date.now()
    await this.loadRepositories(integration, asAccount(integration).data.repositories).catch((error: unknown) => {
      // The others were read, and have time until the next run.
      if (error instanceof NoAccess) this.lastRuns.set(integration.id, startedAt)
      throw error
    })
    this.lastRuns.set(integration.id, startedAt)
    return { lastRunTimestamp: startedAt }
  }

  private loadRepositories(integration: Integration, ids: string[]): Promise<void> {
    const before = this.loads.get(integration.id) ?? Promise.resolve()
    const loaded = before.then(() => this.loadInTurn(integration, ids))
    this.loads.set(
      integration.id,
      loaded.catch(() => this.lastRuns.delete(integration.id)),
    )
    return loaded
  }

  /** A repository that is closed to the account does not hold up the others. */
  private async loadInTurn(integration: Integration, ids: string[]): Promise<void> {
    const closed: string[] = []
    for (const id of ids) {
      try {
        const load = this.loadOf(integration, id)
        this.lastLoads.set(integration.id + id, load)
        await load.run()
      } catch (error) {
        const refusal = error instanceof GithubFailure && !error.answer.retryAt ? error.answer.status : null
        if (![403, 404, 410, 451].includes(refusal ?? 0)) throw error
        closed.push(getRepositoryName(id))
      }
    }
    if (closed.length > 0) throw new NoAccess(`GitHub gives no access to ${closed.join(', ')}.`)
  }

  private async loadUserList(integration: Integration, list: GithubList): Promise<void> {
    const tell = (state: GithubLoadingState) =>
      this.saveFields(integration, { loading: { [list]: state } } as Partial<Integration>)
    await tell(GithubLoadingState.IN_PROGRESS)
    const { status } = await answer(this.controllerOf(integration).loadUserList(list))
    await tell(status === 200 ? GithubLoadingState.DONE : GithubLoadingState.ERROR)
  }

  private loadOf(integration: Integration, id: string): RepositoryLoad {
    const client = this.clientOf(integration, failure => this.saveFields(integration, { failure }))
    return new RepositoryLoad(client, new GithubRecords(this.context, asAccount(integration)), id)
  }

  private controllerOf(integration: Integration): GithubController {
    const records = new GithubRecords(this.context, asAccount(integration))
    return new GithubController(this.clientOf(integration), records, integration.vaultId)
  }

  private clientOf(integration: Integration, onWait?: ClientHooks['onWait']): GithubClient {
    return new GithubClient(this.context, asAccount(integration), {
      onWait,
      onRefused: () => this.markRefused(integration),
    })
  }

  /** Unless the account has got a new token meanwhile. */
  private async markRefused(integration: Integration): Promise<void> {
    const stored = await this.records<Integration>('integrations', integration).retrieve(integration.id)
    if (stored?.data?.credentials !== integration.data?.credentials) return
    await this.saveFields(integration, { authStatus: IntegrationAuthStatus.UNAUTHORIZED })
  }
}

/** Whoever asks is told of a failure too. */
async function answer<Data>(work: Promise<Data>): Promise<GithubRestAnswer<Data>> {
  try {
    return { data: await work, status: 200 }
  } catch (error) {
    if (error instanceof GithubFailure) return { ...error.answer, data: null }
    console.error('A request to GitHub failed', error)
    return { data: null, status: null }
  }
}
