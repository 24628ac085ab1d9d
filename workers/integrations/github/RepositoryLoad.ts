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

/** GitHub's lists lag a little. */
const OVERLAP = 5 * 60_000
/** More at once run into GitHub's limit for bursts. */
const DETAILS_AT_ONCE = 4

const DAY = 24 * 60 * 60_000

const noProgress: GithubPagingProgress = { startedAt: null, nextUrl: null, syncedAt: null, comparedAt: null }

/** Ends a load whose repository is no longer wanted. */
class Removed extends Error {}

/** Brings the items of one repository up to date: all of them at first, later what has changed. */
export class RepositoryLoad {
  private readonly name: string
  /** Also when it is chosen again while a page is under way: that load begins anew. */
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
   * Completes the open pull requests that have come with a list, the newest first and step by step, so that others have
   * their turn: each takes a request. Closed ones are completed when somebody opens them.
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

  /** The repository's own record stays, to be chosen again. */
  async remove(): Promise<void> {
    this.isRemoved = true
    await this.items.save({ id: this.id, progress: noProgress })
    await this.items.deleteAll(await this.items.listByQuery({ repositoryId: { eq: this.id } }))
  }

  /** Page by page, each time from where the last try was cut off. At the end, the progress is what `whenListed` says. */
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

  /** Null when it is gone. One that has moved has another number, or another repository. */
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

  /** Under the name by which it was chosen, also when the repository has moved since. */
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

  /** One that GitHub cannot or will not show stays as the list had it, and holds up no other. */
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

  /** A repository that was chosen on another device has no record here yet. */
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
