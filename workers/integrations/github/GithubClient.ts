import {
  describeGithubFailure,
  GithubOperation,
  type GithubAccountIntegration,
  type GithubRestAnswer,
  type GithubRestRequest,
  type GithubUser,
} from '@/shared/github'
import { isSealedOnDevice, lockedKeyRing } from '@/shared/integrations'
import { ServiceClock } from '@/shared/timing'
import type { IntegrationContext } from '../IntegrationContext'
import { SourceFailure } from '../Runner'

/** Longer than the cloud worker takes to give up. */
const CLOUD_TIMEOUT = 60_000
const MOST_WAITS = 5
const LONGEST_WAIT = 60 * 60_000
/**
 * The person's other tools share GitHub's limit for the account. When only this part of it is left, we ask only for
 * what the person looks at.
 */
const LEFT_TO_OTHERS = 0.2

export class GithubFailure extends SourceFailure {
  constructor(readonly answer: GithubRestAnswer) {
    super(describeGithubFailure(answer), reasonOf(answer))
  }
}

function reasonOf({ status, retryAt }: GithubRestAnswer): SourceFailure['reason'] {
  if (status === 401) return 'unauthorized'
  return !retryAt && (status === null || status < 0 || status >= 500) ? 'unreachable' : undefined
}

export interface GithubPage<Entry> {
  data: Entry[]
  nextUrl: string | null
}

export interface ClientHooks {
  /** Called when GitHub no longer takes the token. */
  onRefused(): Promise<unknown>
  /**
   * If this is set, a request waits for the end of a rate limit. It is called with the reason when a wait begins, and
   * with null when it ends.
   */
  onWait?(reason: string | null): Promise<unknown>
}

/** GitHub's API for one account. Whatever brings no data fails with a `GithubFailure`. */
export class GithubClient {
  /** Whether little is left of the account's limit. */
  isScarce = false

  constructor(
    private readonly context: IntegrationContext,
    private readonly integration: GithubAccountIntegration,
    private readonly hooks: ClientHooks,
    readonly clock = new ServiceClock(),
  ) {}

  /** Whose account it is. */
  get myself(): GithubUser {
    return this.integration.data.account
  }

  async request<Data>(
    url: string,
    options: Pick<GithubRestRequest, 'cache' | 'body'> = {},
  ): Promise<GithubRestAnswer<Data> & { data: Data }> {
    const { credentials: accessToken, baseUrl } = this.integration.data
    if (isSealedOnDevice(accessToken)) throw new GithubFailure({ data: null, status: null, message: lockedKeyRing })
    for (let waits = 0; ; waits++) {
      const request = { url, accessToken, baseUrl, cache: false, ...options }
      const answer = await this.context.invoke('cloudService', GithubOperation.REQUEST, request, [], CLOUD_TIMEOUT)
      this.clock.hear(answer.date)
      if (answer.shareLeft !== undefined) this.isScarce = answer.shareLeft < LEFT_TO_OTHERS
      if (answer.data) return { ...answer, data: answer.data as Data }
      if (answer.status === 401) await this.hooks.onRefused()
      if (!answer.retryAt || !this.hooks.onWait || waits === MOST_WAITS) throw new GithubFailure(answer)

      // Whoever runs into the same limit again has to wait longer each time. GitHub asks for that.
      const wait = Math.min((answer.retryAt - Date.now()) * 2 ** waits, LONGEST_WAIT)
      await this.hooks.onWait(describeGithubFailure(answer))
      await new Promise(resolve => setTimeout(resolve, wait))
      await this.hooks.onWait(null)
    }
  }

  async fetchUsingURL<Entry>(url: string, cache = false): Promise<GithubPage<Entry>> {
    const { data, headers } = await this.request<Entry[] | { check_runs: Entry[] }>(`GET ${url}`, { cache })
    const nextUrl = /<([^<>]+)>;\s*rel="next"/.exec(headers?.link ?? '')?.[1] ?? null
    return { data: Array.isArray(data) ? data : data.check_runs, nextUrl }
  }

  /** Follows the links to the next page, since some lists know neither page numbers nor their last page. */
  async *getPaginatedData<Entry>(firstUrl: string, cache = false): AsyncGenerator<GithubPage<Entry>> {
    for (let url: string | null = firstUrl; url;) {
      const page: GithubPage<Entry> = await this.fetchUsingURL<Entry>(url, cache)
      yield page
      url = page.nextUrl
    }
  }

  async collectAllPaginatedData<Entry>(firstUrl: string, cache = false): Promise<Entry[]> {
    const entries: Entry[] = []
    for await (const { data } of this.getPaginatedData<Entry>(firstUrl, cache)) entries.push(...data)
    return entries
  }
}
