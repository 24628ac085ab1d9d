import { apiRoot, isAccepted, type CloudHttp } from '@/shared/cloud'
import { isSealedOnDevice } from '@/shared/integrations'
import { LINEAR_API_URL, LinearFailure, SIGNED_FILES_HEADER, type LinearIntegrationRecord } from '@/shared/linear'
import { fetchThroughHost } from '@/shared/outside/fetchThroughHost'
import type { CloudContext } from '../CloudContext'

interface HttpAnswer {
  status: number
  text: string
}
interface GraphqlAnswer {
  data?: unknown
  errors?: { message?: string; extensions?: { code?: string } }[]
}

/**
 * The first renewal answers the newest token that the backend has. Only if that has ended too, a second one brings a
 * fresh token.
 */
const MOST_RENEWALS = 2

export class UnknownIssue extends Error {}

/** Sends queries to Linear, with a token that is still good. */
export class LinearTransport {
  /** When the last answer was given, by the clock of whoever gave it. */
  lastAnswer?: number
  /**
   * The newest token, by the one with which the integration was connected. The record keeps that first one: the backend
   * finds the sign-in by it, and devices do not overwrite each other's new tokens.
   */
  private readonly tokens = new Map<string, string>()

  constructor(
    private readonly context: CloudContext,
    private readonly http: CloudHttp,
  ) {}

  async send({ vaultId, data }: LinearIntegrationRecord, query: string, variables: object): Promise<unknown> {
    const { accessToken: first } = data.credentials
    if (isSealedOnDevice(first)) throw new LinearFailure('locked')
    const body = JSON.stringify({ query, variables })
    let token = this.tokens.get(first) ?? first
    for (let renewals = 0; ; renewals++) {
      try {
        return readData(await this.post(vaultId, token, body))
      } catch (error) {
        const isRefused = error instanceof LinearFailure && error.reason === 'unauthorized'
        if (!isRefused || renewals === MOST_RENEWALS) throw error
      }
      token = await this.renew(vaultId, first, token)
    }
  }

  private async renew(vaultId: string, token: string, refused: string): Promise<string> {
    // Signed out, this may be another backend than the one that connected Linear, which must not get the token.
    if (!(await this.http.tokens.current())) throw new LinearFailure('unreachable')
    const answer = await this.http.request<{ access_token: string }>('POST', pathOf(vaultId, 'token'), {
      body: { token, refused },
    })
    if (!isAccepted(answer) || !answer.data)
      throw new LinearFailure(answer.status === 403 ? 'unauthorized' : 'unreachable')
    this.tokens.set(token, answer.data.access_token)
    return answer.data.access_token
  }

  private async post(vaultId: string, token: string, body: string): Promise<HttpAnswer> {
    const { platform, linearApiUrl } = this.context.$config
    if (platform !== 'desktop') {
      const answer = await this.http.request<HttpAnswer>('POST', pathOf(vaultId, 'proxy'), {
        body: { token, body },
        timeout: 35_000,
      })
      this.lastAnswer = answer.date ?? this.lastAnswer
      return (isAccepted(answer) && answer.data) || { status: -1, text: '' }
    }
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json', ...SIGNED_FILES_HEADER }
    const answer = await fetchThroughHost(this.context, {
      url: linearApiUrl || LINEAR_API_URL,
      method: 'POST',
      headers,
      body,
    })
    this.lastAnswer = Date.parse(answer.headers['date'] ?? '') || this.lastAnswer
    return { status: answer.status, text: new TextDecoder().decode(answer.body) }
  }
}

function pathOf(vaultId: string, route: string): string {
  return `${apiRoot}/${encodeURIComponent(vaultId)}/integrations/linear/${route}`
}

/** Errors come with any status: an unknown issue with 200, a rate limit with 400. */
function readData({ status, text }: HttpAnswer): unknown {
  if (status === -1) throw new LinearFailure('unreachable')
  const { data, errors = [] } = parse(text)
  const codes = errors.map(({ extensions }) => extensions?.code)
  if (status === 401 || codes.includes('AUTHENTICATION_ERROR')) throw new LinearFailure('unauthorized')
  if (status === 429 || codes.includes('RATELIMITED')) throw new LinearFailure('rate limited')
  const [, missing] = errors.flatMap(({ message }) => /^Entity not found: (\w+)/.exec(message ?? '') ?? [])
  if (missing === 'Issue') throw new UnknownIssue()
  if (missing === 'Team') throw new LinearFailure('no team')
  if (status !== 200 || errors.length > 0 || !data) throw new LinearFailure('refused', { cause: { status, codes } })
  return data
}

function parse(text: string): GraphqlAnswer {
  try {
    return (JSON.parse(text) as GraphqlAnswer | null) ?? {}
  } catch {
    return {}
  }
}
