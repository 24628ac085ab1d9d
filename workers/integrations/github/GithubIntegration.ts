/*
 * Maps named operations to work on one GitHub account and carries out its recurring run.
 * Repository loads go through `loadRepositories`, which registers each `RepositoryLoad` in
 * `lastLoads` before its first request, so that a later removal can end that same object. Single
 * requests go through a new controller and `answer`, which resolves with a status even when the
 * request fails. Loads throw instead, after failures that concern one repository have been set
 * apart.
 */
import { IntegrationType } from '@/shared/constants'
import {
  getRepositoryName,
  GithubLoadingState,
  type GithubAccountIntegration,
  type GithubList,
  type GithubRestAnswer,
} from '@/shared/github'
import type { Integration } from '@/shared/records'
import { SourceFailure, type RunnerOperations } from '../Runner'
import { TrackerRunner } from '../TrackerRunner'
import { GithubClient, GithubFailure, type ClientHooks } from './GithubClient'
import { GithubController } from './GithubController'
import { GithubItems } from './GithubItems'
import { RepositoryLoad } from './RepositoryLoad'

/**
 * Changes only the type. Nothing is checked at run time, so callers must pass a GitHub account.
 */
const asAccount = (integration: Integration) => integration as GithubAccountIntegration

/** The repository is closed to the account. */
class NoAccess extends SourceFailure {}

/** Keeps the issues and pull requests of the chosen repositories. */
export class GithubIntegration extends TrackerRunner<GithubAccountIntegration> {
  override readonly name = IntegrationType.GITHUB
  /** The last load of each repository, by account and repository. It is ended when the repository is removed. */
  private readonly lastLoads = new Map<string, RepositoryLoad>()

  override readonly operations: RunnerOperations = {
    'github integration initialize': async ({ config }) => {
      // A failed request for teams ends as a loading state, not as a rejection, so it does not
      // spoil the run beside it.
      await Promise.all([this.loadUserList(config, 'teams'), this.manualExecute(config)])
    },
    'github integration initial load repository': ({ config, id }) =>
      this.runInTurn(config, account => this.loadRepositories(account, [id])),
    'github integration remove repository': async ({ config, id }) => {
      // Removal must reach the registered object, because its flag makes a load still under way
      // stop at its next save. Without one, a new load still deletes the stored items.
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

  protected async run(account: GithubAccountIntegration): Promise<Partial<Integration>> {
    // Taken before any request, so the returned time is not later than the data this run has read.
    const startedAt = Date.now()
    const { repositories } = account.data
    try {
      await this.loadRepositories(account, repositories)
    } finally {
      // Runs even if a repository above has failed. That error is still thrown afterwards, unless
      // this step throws its own.
      await this.onceAnHour(account, () => this.controllerOf(account).readOthersAgain(repositories))
    }
    return { lastRunTimestamp: startedAt }
  }

  /**
   * Loads the open items of all repositories first, and last whatever takes a request for each item. A repository that
   * is closed to the account, or cannot be listed, does not hold up the others.
   */
  private async loadRepositories(integration: Integration, ids: string[]): Promise<void> {
    // A repeated id yields a single load.
    const loads = new Map(ids.map(id => [id, this.loadOf(integration, id)]))
    for (const [id, load] of loads) this.lastLoads.set(integration.id + id, load)

    const closed: string[] = []
    const unlisted: string[] = []
    const forEachOpen = async (work: (load: RepositoryLoad) => Promise<void>) => {
      for (const [id, load] of loads) {
        await work(load).catch((error: unknown) => {
          // A failure that names a time to retry ends the whole load, and is not counted against
          // one repository.
          if (!(error instanceof GithubFailure) || error.answer.retryAt) throw error
          // No status becomes 0, which fits neither case and is thrown. With three loads left, a
          // 404 or a 502 only drops that repository, but a 502 with one load left is thrown.
          const status = error.answer.status ?? 0
          if ([403, 404, 410, 451].includes(status)) closed.push(getRepositoryName(id))
          // GitHub answers, but cannot list this repository. That happens when a very large one takes it too long.
          else if (status >= 500 && loads.size > 1) unlisted.push(getRepositoryName(id))
          else throw error
          // A Map allows this during iteration, and the later passes then skip the repository.
          loads.delete(id)
        })
      }
    }
    await forEachOpen(load => load.listOpen())
    // Must follow `listOpen`: without noted progress, `run` starts at the closed items and would
    // mark the repository as synced without its open ones.
    await forEachOpen(load => load.run())
    // Looks for stored pull requests that lack details, so the lists have to be saved by now.
    await takeTurns([...loads.values()].map(load => load.completePulls()))
    // Thrown only after the other repositories are done. If both lists have entries, this one is
    // reported.
    if (unlisted.length > 0) throw new SourceFailure(`GitHub could not list ${unlisted.join(', ')}.`)
    if (closed.length > 0) throw new NoAccess(`GitHub gives no access to ${closed.join(', ')}.`)
  }

  private async loadUserList(integration: Integration, list: GithubList): Promise<void> {
    const tell = (state: GithubLoadingState) =>
      this.saveFields(integration, { loading: { [list]: state } } as Partial<Integration>)
    await tell(GithubLoadingState.IN_PROGRESS)
    const { status } = await answer(this.controllerOf(integration).loadUserList(list))
    // A status of null, from a failure outside GitHub's answers, also counts as an error.
    await tell(status === 200 ? GithubLoadingState.DONE : GithubLoadingState.ERROR)
  }

  private loadOf(integration: Integration, id: string): RepositoryLoad {
    // Only loads report their waiting on the account. Clients made for a controller have no such
    // hook.
    const client = this.clientOf(integration, failure => this.saveFields(integration, { failure }))
    return new RepositoryLoad(client, new GithubItems(this.context, asAccount(integration)), id)
  }

  private controllerOf(integration: Integration): GithubController {
    const items = new GithubItems(this.context, asAccount(integration))
    return new GithubController(this.clientOf(integration), items, integration.vaultId)
  }

  private clientOf(integration: Integration, onWait?: ClientHooks['onWait']): GithubClient {
    const hooks = { onWait, onRefused: () => this.markRefused(integration) }
    return new GithubClient(this.context, asAccount(integration), hooks, this.clock)
  }
}

/** One step of each, until all are done. */
async function takeTurns(works: AsyncGenerator<void>[]): Promise<void> {
  // Works with 2, 0 and 1 steps take three rounds of 3, 2 and 1 calls. A work that throws ends the
  // turns for all.
  for (let left = works; left.length > 0;) {
    const unfinished: typeof works = []
    for (const work of left) if (!(await work.next()).done) unfinished.push(work)
    left = unfinished
  }
}

/** Turns a failure into an answer, so that whoever asks is told of it. */
async function answer<Data>(work: Promise<Data>): Promise<GithubRestAnswer<Data>> {
  try {
    // The `await` has to stand inside the `try`, or a rejection would pass by the `catch`.
    return { data: await work, status: 200 }
  } catch (error) {
    if (error instanceof GithubFailure) return { ...error.answer, data: null }
    console.error('A request to GitHub failed', error)
    return { data: null, status: null }
  }
}
