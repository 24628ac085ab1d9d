import { chunk, orderBy } from 'lodash-es'
import {
  getRepositoryName,
  GithubIntegrationDataType as Type,
  isGithubOpen,
  type GithubItem,
  type GithubPagingProgress,
  type GithubRepository,
  type GithubSchemas,
} from '@/shared/github'
import { timeOfRun } from '../timeOfRun'
import { GithubFailure, type GithubClient } from './GithubClient'
import type { GithubItems } from './GithubItems'
import { createGithubIssueData, createGithubPullRequestData, type Made } from './toRecords'

/** Milliseconds. GitHub's lists learn of a change a little late. */
const OVERLAP = 5 * 60_000
/** More requests at once run into GitHub's limit for bursts. */
const DETAILS_AT_ONCE = 4

const DAY = 24 * 60 * 60_000

const noProgress: GithubPagingProgress = { startedAt: null, nextUrl: null, syncedAt: null, comparedAt: null }

/** Ends a load whose repository is no longer wanted. */
class Removed extends Error {}

/** Brings the items of one repository up to date: all of them at first, later what has changed. */
export class RepositoryLoad {
  private readonly name: string
  /** This load stays ended, even if the repository is chosen again meanwhile. A new load then begins. */
  private isRemoved = false

  constructor(
    private readonly client: GithubClient,
    private readonly items: GithubItems,
    private readonly id: string,
  ) {
    this.name = getRepositoryName(id)
  }

  /** A first load begins with what is open, and `run` brings the rest. */
  listOpen(): Promise<void> {
    return this.unlessRemoved(async () => {
      const { startedAt, nextUrl, syncedAt } = await this.readProgress()
      if (syncedAt || (startedAt && !nextUrl?.includes('state=open'))) return
      await this.list(startedAt, nextUrl ?? this.listUrl({}, 'open'), () => ({ nextUrl: this.listUrl({}, 'closed') }))
    })
  }

  run(): Promise<void> {
    return this.unlessRemoved(async () => {
      const progress = await this.readProgress()
      const syncedAt = timeOfRun(progress.syncedAt, this.client.clock.now())
      if (syncedAt) return this.loadChanges(syncedAt, timeOfRun(progress.comparedAt, this.client.clock.now()))
      const url = progress.nextUrl ?? this.listUrl({}, 'closed')
      await this.list(progress.startedAt, url, syncedAt => ({ syncedAt }))
    })
  }

  /**
   * Reads the details of open pull requests, which lists do not have. Each takes a request, so it goes step by step,
   * newest first, and other repositories have their turn in between. Closed ones are read when somebody opens them.
   */
  async *completePulls(): AsyncGenerator<void> {
    const query = { type: { eq: Type.PR }, repositoryId: { eq: this.id }, state: { eq: 'open' } }
    const pulls = ((await this.items.listByQuery(query)) as GithubItem[]).filter(({ head }) => !head)
    for (const some of chunk(orderBy(pulls, 'number', 'desc'), DETAILS_AT_ONCE)) {
      if (this.isRemoved || this.client.isScarce) return
      await this.unlessRemoved(() => this.syncPulls(some, true))
      yield
    }
  }

  private async unlessRemoved(work: () => Promise<void>): Promise<void> {
    try {
      await work()
    } catch (error) {
      if (!(error instanceof Removed)) throw error
    }
  }

  /** Deletes the items of the repository. Its own record stays, so that it can be chosen again. */
  async remove(): Promise<void> {
    this.isRemoved = true
    await this.items.save({ id: this.id, progress: noProgress })
    await this.items.deleteAll(await this.items.listByQuery({ repositoryId: { eq: this.id } }))
  }

  /**
   * Stores a list page by page, and notes after each where to go on if this is cut off. At the end, the progress is
   * what `whenListed` says.
   */
  private async list(
    startedAt: number | null | undefined,
    url: string,
    whenListed: (startedAt: number) => GithubPagingProgress,
  ): Promise<void> {
    for await (const { items, nextUrl } of this.pagesFrom(url)) {
      startedAt ??= this.client.clock.now()
      await this.saveEntities(items, true)
      await this.saveProgress({ startedAt, ...(nextUrl ? { nextUrl } : whenListed(startedAt)) })
    }
  }

  private async loadChanges(since: number, comparedAt: number): Promise<void> {
    let startedAt: number | null = null
    const url = this.listUrl({ since: new Date(since - OVERLAP).toISOString().replace(/\.\d+/, '') })
    for await (const { items } of this.pagesFrom(url)) {
      startedAt ??= this.client.clock.now()
      await this.saveEntities(items, false)
      await this.syncPulls(
        items.filter(item => item.type === Type.PR && isGithubOpen(item)),
        false,
      )
    }
    const now = this.client.clock.now()
    const isDue = now - comparedAt > DAY
    if (isDue) await this.followMissing()
    await this.saveProgress({ syncedAt: startedAt ?? now, comparedAt: isDue ? now : comparedAt })
  }

  /**
   * No list of changes tells of an item that was deleted, or moved to another repository. And the first list can have
   * left some out: when an item is closed meanwhile, the others move up to pages that were read before.
   */
  private async followMissing(): Promise<void> {
    const there = new Set<string>()
    for await (const { items } of this.pagesFrom(this.listUrl({}, 'open'))) {
      const ids = items.map(({ id }) => id)
      const known = new Set((await this.items.listByIds(ids)).map(({ id }) => id))
      const unknown = items.filter(({ id }) => !known.has(id))
      if (unknown.length > 0) await this.saveEntities(unknown, true)
      for (const id of ids) there.add(id)
    }
    const query = { repositoryId: { eq: this.id }, state: { eq: 'open' } }
    const stored = (await this.items.listByQuery(query)) as GithubItem[]
    for (const item of stored.filter(({ id }) => !there.has(id))) {
      const now = await this.readAgain(item)
      if (now?.id === item.id) await this.saveEntities([now], false)
      else await this.items.deleteAll([item])
    }
  }

  /** Null when the item is gone. If it has moved, the answer has another number or another repository. */
  private async readAgain({ number }: GithubItem): Promise<Made<GithubItem> | null> {
    try {
      const { data } = await this.client.request<GithubSchemas['issue']>(`GET /repos/${this.name}/issues/${number}`)
      return createGithubIssueData(data)
    } catch (error) {
      if (error instanceof GithubFailure && [404, 410].includes(error.answer.status ?? 0)) return null
      throw error
    }
  }

  private listUrl(query: Record<string, string> = {}, state = 'all'): string {
    return `/repos/${this.name}/issues?${new URLSearchParams({ ...query, state, sort: 'created', direction: 'asc' })}`
  }

  /** The items get the name under which the repository was chosen, even if it has been renamed since. */
  private async *pagesFrom(url: string) {
    for await (const { data, nextUrl } of this.client.getPaginatedData<GithubSchemas['issue']>(url)) {
      yield { items: data.map(entry => createGithubIssueData(entry, this.name)), nextUrl }
    }
  }

  private async syncPulls(pulls: { number: number }[], isQuiet: boolean): Promise<void> {
    for (const some of chunk(pulls, DETAILS_AT_ONCE)) {
      const details = await Promise.all(some.map(({ number }) => this.readDetails(number)))
      await this.saveEntities(details.flat(), isQuiet)
    }
  }

  /** A pull request that GitHub does not show stays as the list had it, and holds up no other. */
  private async readDetails(number: number): Promise<Made<GithubItem>[]> {
    try {
      const { data } = await this.client.request<GithubSchemas['pull-request']>(
        `GET /repos/${this.name}/pulls/${number}`,
      )
      return [createGithubPullRequestData(data, this.name)]
    } catch (error) {
      const answer = error instanceof GithubFailure ? error.answer : null
      if (answer && !answer.retryAt && [403, 404, 406, 410, 422, 500].includes(answer.status ?? 0)) return []
      throw error
    }
  }

  private async saveEntities(items: Made<GithubItem>[], isQuiet: boolean): Promise<void> {
    if (this.isRemoved || !(await this.items.keep(items, { repositoryId: this.id, isQuiet }))) throw new Removed()
  }

  /** How far the load has come. A repository that was chosen on another device has no record here yet, and gets one. */
  private async readProgress(): Promise<GithubPagingProgress> {
    const stored = (await this.items.retrieve(this.id)) as GithubRepository | null
    const [login, name] = this.name.split('/')
    const record = { id: this.id, type: Type.REPOSITORY, name, full_name: this.name, owner: { login, avatar_url: '' } }
    if (!stored) await this.items.keep([record])
    return stored?.progress ?? noProgress
  }

  private async saveProgress(progress: GithubPagingProgress): Promise<void> {
    await this.items.save({ id: this.id, progress: { ...noProgress, ...progress } })
    if (!this.isRemoved && (await this.items.areWanted(this.id))) return
    await this.remove()
    throw new Removed()
  }
}
