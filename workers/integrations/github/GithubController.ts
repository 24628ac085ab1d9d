import { orderBy } from 'lodash-es'
import {
  getIssueId,
  getRepositoryName,
  GithubIntegrationDataType,
  type GithubCheckRun,
  type GithubCommitStatus,
  type GithubItem,
  type GithubList,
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
    const load = async <Entry>(url: string, toRecord: (entry: Entry) => { id: string }) =>
      this.items.keep((await this.client.collectAllPaginatedData<Entry>(url, true)).map(toRecord))
    if (list === 'teams') await load('/user/teams', make.createGithubTeamData)
    if (list === 'organizations') await load('/user/orgs', make.createGithubOrganizationData)
    if (list === 'repositories') await load('/user/repos', make.createGithubRepositoryData)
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
      const isPull = type === GithubIntegrationDataType.PR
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
    { id, number, created_at }: make.Made<GithubItem>,
    asked: string,
  ): Promise<string | undefined> {
    if (number === Number(asked) && (await this.items.retrieve(id))) return getRepositoryName(id)
    const same = await this.items.listByQuery({ number: { eq: number }, created_at: { eq: created_at } })
    return same[0] && getRepositoryName(same[0])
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
