import type { TokenSource } from '@/shared/cloud'
import type { RuntimeConfig } from '@/shared/config'
import { GITHUB_API_URL, type GithubRestAnswer, type GithubRestRequest } from '@/shared/github'
import { ServiceClock } from '@/shared/timing'

const ATTEMPTS = 3
const PAGE_SIZE = '100'
/** GitHub itself gives up on a request after ten seconds. */
const TIMEOUT = 15_000
const WAIT_AFTER_REDIRECT = 1000
const CLOCK_HOLDS = 60 * 60_000

interface RequestFailure {
  response?: {
    status: number
    headers: Record<string, string | undefined>
    data?: { message?: string; error?: string }
  }
}

/** The one doorway to GitHub's API. It never throws. */
export class GithubCloudService {
  private readonly clock = new ServiceClock()
  private clockReadAt = -Infinity
  private readingClock = Promise.resolve()

  constructor(
    private readonly config: Pick<RuntimeConfig, 'platform' | 'githubProxyUrl' | 'githubApiUrl'>,
    private readonly tokens: TokenSource,
    /** Tells the time of a server whose `Date` header cannot be read here. */
    private readonly askTime: (url: string) => Promise<number | undefined> = () => Promise.resolve(undefined),
    /**
     * Sends a request only once. A browser repeats one by itself when its line breaks, and a comment would be there
     * twice.
     */
    private readonly sendOnce?: typeof fetch,
  ) {}

  async request(asked: GithubRestRequest): Promise<GithubRestAnswer> {
    const [method = '', target = ''] = asked.url.split(' ')
    const path = pathBelow(this.apiOf(asked), target, method)
    if (!path) return { data: null, status: 400, message: 'The address lies outside of the API' }

    for (let attempt = 1; ; attempt++) {
      const signal = AbortSignal.timeout(TIMEOUT)
      const answer = await this.send(method, path, asked, signal).catch(readFailure)
      const status = answer.status ?? -1
      // Reading can be repeated. Anything else is repeated only after a refusal, since otherwise a comment may have
      // been stored already.
      const mayRepeat = !answer.retryAt && !signal.aborted && (method === 'GET' || (status >= 400 && status < 500))
      if (answer.data !== null || !mayRepeat || attempt === ATTEMPTS) return answer
      if (answer.status === null) await new Promise(resolve => setTimeout(resolve, WAIT_AFTER_REDIRECT))
    }
  }

  private apiOf({ baseUrl }: GithubRestRequest): string {
    return baseUrl || this.config.githubApiUrl || GITHUB_API_URL
  }

  /** GitHub's clock. GitHub keeps the time of its answers from web pages, so it is asked for once in a while. */
  private async readClock(api: string): Promise<number> {
    if (performance.now() - this.clockReadAt > CLOCK_HOLDS) {
      this.clockReadAt = performance.now()
      this.readingClock = this.askTime(api).then(date => this.clock.hear(date))
    }
    await this.readingClock
    return this.clock.now()
  }

  private async send(
    method: string,
    path: string,
    asked: GithubRestRequest,
    signal: AbortSignal,
  ): Promise<GithubRestAnswer> {
    const { accessToken, baseUrl, cache = true, body } = asked
    // GitHub Enterprise servers refuse requests of web pages, so those go through the backend.
    const proxied = this.config.platform === 'web' && baseUrl
    const ownToken = proxied ? await this.tokens.current() : null
    const access = proxied
      ? {
          'github-url': proxied.replace('https://', ''),
          'github-token': `token ${accessToken}`,
          authorization: `Bearer ${ownToken}`,
        }
      : { authorization: `token ${accessToken}` }

    const { request } = await import('@octokit/request')
    try {
      const answer = await request(`${method} ${proxied ? this.config.githubProxyUrl : this.apiOf(asked)}${path}`, {
        headers: { accept: 'application/vnd.github.html+json', ...access, ...(!cache && { 'if-none-match': '' }) },
        request: { signal, ...(method !== 'GET' && { fetch: this.sendOnce }) },
        ...(body && { body }),
      })
      const { status, headers } = answer
      if (status >= 300) return { data: null, status: null }
      // When a body has broken off, the client answers with the empty text.
      const data: unknown = answer.data
      if (typeof data !== 'object' && status !== 204) return { data: null, status: -1 }
      const date = Date.parse(headers.date ?? '') || (await this.readClock(this.apiOf(asked)))
      const share = Number(headers['x-ratelimit-remaining']) / Number(headers['x-ratelimit-limit'])
      const shareLeft = Number.isFinite(share) ? share : undefined
      return { data: data ?? '', status, headers: { link: headers.link }, date, shareLeft }
    } catch (error) {
      if (!proxied || (error as RequestFailure).response?.data?.error !== 'unauthorized') throw error
      // The backend has refused our own token. The one for GitHub may still be good.
      if (ownToken) await this.tokens.renew(ownToken)
      return { data: null, status: 407, message: 'The sign-in to velnor has run out' }
    }
  }
}

/** The path below the address of the API. Null for any other address, since the token is for the API alone. */
function pathBelow(api: string, target: string, method: string): string | null {
  const address = target.startsWith('/') ? api + target : target
  if (!URL.canParse(address) || !URL.canParse(api)) return null
  const url = new URL(address)
  if (method === 'GET') url.searchParams.set('per_page', PAGE_SIZE)
  const base = new URL(api).href.replace(/\/$/, '')
  return url.href.startsWith(`${base}/`) ? url.href.slice(base.length) : null
}

function readFailure(error: unknown): GithubRestAnswer {
  const { response } = error as RequestFailure
  if (!response) return { data: null, status: -1 }
  const { status, headers, data } = response
  const message = data?.message ?? data?.error
  const isLimited = status === 429 || /secondary rate limit|abuse detection/i.test(message ?? '')
  const retryAt = [403, 429].includes(status) ? endOfLimit(isLimited, headers) : undefined
  return { data: null, status, message, ...(retryAt && { retryAt }) }
}

/** A 403 is a limit only if it says so, in a header or in words. Without a time, GitHub asks for a minute. */
function endOfLimit(isLimited: boolean, headers: Record<string, string | undefined>): number | undefined {
  const inSeconds = (seconds: number) => Date.now() + seconds * 1000
  if (Number(headers['retry-after']) > 0) return inSeconds(Number(headers['retry-after']))
  if (headers['x-ratelimit-remaining'] === '0')
    return Math.max(Number(headers['x-ratelimit-reset']) * 1000 || inSeconds(60), inSeconds(1))
  return isLimited ? inSeconds(60) : undefined
}
