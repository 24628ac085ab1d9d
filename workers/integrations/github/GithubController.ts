import { orderBy } from 'lodash-es'
import {
  getIssueId,
  getRepositoryName,
  GithubIntegrationDataType as Type,
  type GithubCheckRun,
  type GithubCommitStatus,
  type GithubItem,
  type GithubList,
  type GithubRepository,
  type GithubRestAnswer,
  type GithubSchemas,
  type GithubTimelineEntry,
} from '@/shared/github'
import { readWhenBack } from '../readWhenBack'
import { GithubFailure, type GithubClient } from './GithubClient'
import type { GithubItems } from './GithubItems'
import * as make from './toRecords'

const DELETED = 410
/** Milliseconds. GitHub gives times in whole seconds. */
const ROUNDING = 1000
/** Events of an item after which its comments or its list of reviewers have changed. */
const newsEvents = ['commented', 'reviewed', 'review_requested', 'review_request_removed']
const IN_DOUBT = 'GitHub did not answer. The comment may have been posted: look there before you send it again.'

/** Reads what a person looks at, and posts their comments. What it reads is stored, and so reaches the window. */
export class GithubController {
  constructor(
    private readonly client: GithubClient,
    private readonly items: GithubItems,
    private readonly vaultId: string,
  ) {}

  async loadUserList(list: GithubList): Promise<void> {
    const load = async <Entry, Row>(url: string, toRecord: (entry: Entry) => Row) =>
      (await this.client.collectAllPaginatedData<Entry>(url, true)).map(toRecord)
    if (list === 'teams') await this.items.keep(await load('/user/teams', make.createGithubTeamData))
    if (list === 'organizations') await this.items.keep(await load('/user/orgs', make.createGithubOrganizationData))
    if (list === 'repositories') await this.keepRepositories(await load('/user/repos', make.createGithubRepositoryData))
  }

  /**
   * A repository that was renamed keeps the record under which it was chosen. GitHub goes on to answer to the former
   * name.
   */
  private async keepRepositories(listed: make.Made<GithubRepository>[]): Promise<void> {
    const chosen = (await this.items.readChosen()) ?? []
    const stored = await this.readRepositories(chosen, new Set(listed.map(({ id }) => id)))
    const doubled: { id: string }[] = []
    const repositories = listed.map(repository => {
      const same = stored.filter(({ id, remoteId }) =>
        remoteId ? remoteId === repository.remoteId : id === repository.id,
      )
      const kept = same.find(({ id }) => chosen.includes(id)) ?? same[0] ?? repository
      doubled.push(...same.filter(({ id }) => id !== kept.id && !chosen.includes(id)))
      return { ...repository, id: kept.id }
    })
    await this.items.deleteAll(doubled)
    await this.items.keep(repositories)
  }

  /** The stored repositories. Of a chosen one that is not listed by its name, GitHub is asked which one it is. */
  private async readRepositories(
    chosen: string[],
    listed: Set<string>,
  ): Promise<Pick<GithubRepository, 'id' | 'remoteId'>[]> {
    const stored = (await this.items.listByQuery({ type: { eq: Type.REPOSITORY } })) as GithubRepository[]
    const identify = async ({ id, remoteId }: GithubRepository) => {
      if (remoteId || listed.has(id) || !chosen.includes(id)) return { id, remoteId }
      const url = `GET /repos/${getRepositoryName(id)}`
      const answer = await this.client.request<GithubSchemas['repository']>(url).catch(() => null)
      return { id, remoteId: answer?.data.node_id }
    }
    return Promise.all(stored.map(identify))
  }

  /** Reads an item by its number. It may be a pull request, or have moved elsewhere: the answered record tells. */
  async fetchIssue(repository: string, number: string, isQuiet = false): Promise<GithubItem> {
    try {
      const url = `GET /repos/${repository}/issues/${number}`
      const { data } = await this.client.request<GithubSchemas['issue']>(url)
      const name = await this.findStoredName(make.createGithubIssueData(data, repository), number)
      return await this.storeItem(make.createGithubIssueData(data, name), isQuiet)
    } catch (error) {
      const isDeleted = error instanceof GithubFailure && error.answer.status === DELETED
      if (isDeleted) await this.items.deleteAll([{ id: getIssueId(repository, number) }])
      throw error
    }
  }

  async fetchPullRequest(repository: string, number: string): Promise<GithubItem> {
    const { data } = await this.client.request<GithubSchemas['pull-request']>(
      `GET /repos/${repository}/pulls/${number}`,
    )
    const name = await this.findStoredName(make.createGithubPullRequestData(data, repository), number)
    const pull = make.createGithubPullRequestData(data, name)
    const stored = await this.items.retrieve(pull.id)
    // When a pull request is read as a whole for the first time, its reviewers are no news.
    return this.storeItem(pull, !stored?.head)
  }

  /**
   * Reads open items again that pages mention or that have a page of their own, but whose repository is not chosen. No
   * list tells of them.
   */
  async readOthersAgain(chosen: readonly string[]): Promise<void> {
    const open = (await this.items.listByQuery({ state: { eq: 'open' } })) as GithubItem[]
    const others = open.filter(({ repositoryId }) => !chosen.includes(repositoryId))
    for (const { id, type, number } of orderBy(others, 'updated_at', 'desc')) {
      if (this.client.isScarce) return
      const asked = [getRepositoryName(id), String(number)] as const
      const isPull = type === Type.PR
      const read = isPull ? this.fetchPullRequest(...asked) : this.fetchIssue(...asked)
      const now = await read.catch((error: unknown) => {
        if (!(error instanceof GithubFailure) || error.reason || error.answer.retryAt) throw error
        return null
      })
      // The item has moved and has another record now. The old one would stay open for good.
      if (now && now.id !== id) await this.items.deleteAll([{ id }])
    }
  }

  fetchCommitChecks(repository: string, sha: string, id?: string): Promise<GithubCheckRun[]> {
    return this.fetchList(`/repos/${repository}/commits/${sha}/check-runs`, 'commitChecks', id)
  }

  fetchCommitStatuses(repository: string, sha: string, id?: string): Promise<GithubCommitStatus[]> {
    return this.fetchList(`/repos/${repository}/commits/${sha}/statuses`, 'commitStatuses', id)
  }

  fetchTimeline(repository: string, number: string, id?: string): Promise<GithubTimelineEntry[]> {
    return this.fetchList(`/repos/${repository}/issues/${number}/timeline`, 'timeline', id)
  }

  /**
   * Called when an item has got comments or reviewers. If the person did that themselves on GitHub's site, they have
   * also seen what was news before.
   */
  async processRemoteChange({ id, number }: GithubItem): Promise<void> {
    const entries = await this.fetchTimeline(getRepositoryName(id), String(number), id).catch((error: unknown) => {
      console.warn('The activity of an item was not read', error)
      return []
    })
    const newest = entries.findLast(({ event = '' }) => newsEvents.includes(event))
    const isNews = !newest || !this.isOwn(newest)
    await this.items.save({ id, velnorMeta: { notification: isNews } })
  }

  async postComment(repository: string, number: string, body: string): Promise<GithubRestAnswer> {
    const since = this.client.clock.now() - ROUNDING
    const url = `POST /repos/${repository}/issues/${number}/comments`
    const answer = await this.client.request(url, { body }).catch(async (error: unknown) => {
      if (!(error instanceof GithubFailure) || error.reason !== 'unreachable') throw error
      const isSilence = (reason: unknown) => reason instanceof GithubFailure && reason.reason === 'unreachable'
      const found = await readWhenBack(() => this.findOwnComment(repository, number, since), isSilence).catch(
        () => null,
      )
      if (found) return { data: found, status: 200 }
      const isRefused = found === undefined && (error.answer.status ?? -1) > 0
      throw isRefused ? error : new GithubFailure({ ...error.answer, status: null, message: IN_DOUBT })
    })
    // Read quietly, so that the person's own comment does not come back as news.
    this.fetchIssue(repository, number, true).catch((error: unknown) =>
      console.warn('An item was not read again', error),
    )
    return answer
  }

  /** Looks for a comment whose sending failed. Perhaps only the answer was lost, and a second try would double it. */
  private async findOwnComment(repository: string, number: string, since: number) {
    const entries = await this.fetchTimeline(repository, number)
    return entries.find(
      entry => entry.event === 'commented' && this.isOwn(entry) && Date.parse(entry.created_at ?? '') >= since,
    )
  }

  /**
   * The name of the repository under which this item is stored. After a repository was renamed, its items keep the
   * former name here. An item that has moved to another repository has another number there.
   */
  private async findStoredName(
    { id, remoteId, number, created_at, title }: make.Made<GithubItem>,
    asked: string,
  ): Promise<string | undefined> {
    const known = remoteId ? await this.items.listByQuery({ remoteId: { eq: remoteId } }) : []
    const found = known.find(item => item.id === id) ?? known[0]
    if (found) return getRepositoryName(found)
    if (number === Number(asked) && (await this.items.retrieve(id))) return getRepositoryName(id)
    // Many issues are made in the same second, and by scripts in several repositories at once.
    const alike = { number: { eq: number }, created_at: { eq: created_at }, title: { eq: title } }
    const older = ((await this.items.listByQuery(alike)) as GithubItem[]).find(item => !item.remoteId)
    return older && getRepositoryName(older)
  }

  private isOwn({ user, actor }: GithubTimelineEntry): boolean {
    return (user ?? actor)?.id === this.client.myself.id
  }

  private async storeItem(item: make.Made<GithubItem>, isQuiet: boolean): Promise<GithubItem> {
    await this.items.keep([item], { isQuiet })
    return { ...item, vaultId: this.vaultId }
  }

  private async fetchList<Entry>(url: string, field: string, id?: string): Promise<Entry[]> {
    const entries = await this.client.collectAllPaginatedData<Entry>(url)
    if (id) await this.items.save({ id, [field]: entries })
    return entries
  }
}
