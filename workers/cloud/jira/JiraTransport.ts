import type { CloudResponse } from '@/shared/bus/requests/cloud'
import type { TokenSource } from '@/shared/cloud'
import { jiraApiOf, usesJiraProxy } from '@/shared/jira'
import { fetchThroughHost } from '@/shared/outside/fetchThroughHost'
import { outsideLimits, type OutsideAnswer } from '@/shared/outside/OutsideRequest'
import type { CloudContext } from '../CloudContext'

export interface JiraRequest {
  method?: 'POST' | 'PUT'
  query?: Record<string, string | number | boolean | undefined>
  body?: unknown
  limits?: typeof outsideLimits
}

interface Sent {
  method: string
  headers: Record<string, string>
  body?: string
}

/** A film is loaded as a whole before it is shown. */
const fileLimits = { maxBytes: 256 * 2 ** 20, timeout: 600_000 }

type Answer = Pick<OutsideAnswer, 'status' | 'statusText' | 'headers' | 'body'>

/** Jira has answered with a status of 400 or more. */
export class JiraRefusal extends Error {
  constructor(readonly response: CloudResponse) {
    super(`Jira answered ${response.status}`)
  }
}

/** No answer came from Jira. It may have done all the same what was asked. */
export class JiraSilence extends Error {
  constructor(readonly failure: string) {
    super(`Jira did not answer: ${failure}`)
  }
}

/** The way to Jira: through the host on the desktop, through the backend elsewhere. */
export class JiraTransport {
  /** When the last answer was given, by the clock of whoever gave it. */
  lastAnswer?: number

  constructor(
    private readonly context: Pick<CloudContext, '$config' | 'invoke'>,
    private readonly ownTokens: TokenSource,
  ) {}

  async bytes(token: string, path: string, request?: JiraRequest): Promise<Uint8Array> {
    return (await this.send(token, path, request)).body
  }

  async file(token: string, path: string): Promise<Blob> {
    // Without this, Jira sends us on to another server, which must not get the token.
    const query = path.includes('/attachment/') ? { redirect: false } : {}
    const { body, headers } = await this.send(token, path, { query, limits: fileLimits })
    return new Blob([body as BlobPart], { type: headers['content-type'] })
  }

  private async send(token: string, path: string, request: JiraRequest = {}): Promise<Answer> {
    const { method, query = {}, body, limits = outsideLimits } = request
    const given = Object.entries(query).flatMap(([name, value]) => (value === undefined ? [] : [[name, String(value)]]))
    const url = jiraApiOf(this.context.$config) + path + (given.length > 0 ? `?${new URLSearchParams(given)}` : '')
    const accepted = limits === fileLimits ? '*/*' : 'application/json'
    const headers = { Accept: accepted, ...(method && { 'Content-Type': 'application/json' }) }
    const sent = { method: method ?? 'GET', headers, body: JSON.stringify(body) }

    const answer = usesJiraProxy(this.context.$config)
      ? await this.throughProxy(url, sent, token, limits.timeout)
      : await fetchThroughHost(this.context, {
          ...sent,
          ...limits,
          url,
          headers: { ...headers, Authorization: `Bearer ${token}` },
        })
    const { status, statusText } = answer
    this.lastAnswer = Date.parse(answer.headers['date'] ?? '') || this.lastAnswer
    if (status < 0) throw new JiraSilence(statusText)
    const retryAfter = Number(answer.headers['retry-after']) * 1000 || undefined
    if (status >= 400) throw new JiraRefusal({ status, statusText, retryAfter, data: readErrorBody(answer.body) })
    return answer
  }

  async json<Body>(token: string, path: string, request?: JiraRequest): Promise<Body> {
    const text = new TextDecoder().decode(await this.bytes(token, path, request))
    return JSON.parse(text || 'null') as Body
  }

  /**
   * Asks through the backend. When the backend itself refuses, that must not look like a refusal of Jira, or the
   * account would have to be connected again.
   */
  private async throughProxy(url: string, sent: Sent, token: string, timeout: number): Promise<Answer> {
    const send = (own: string | null) =>
      fetch(url, {
        ...sent,
        headers: { ...sent.headers, Authorization: `Bearer ${own}`, 'x-jira-token': token },
        signal: AbortSignal.timeout(timeout),
      })
    const isFromJira = ({ headers }: Response) => headers.has('x-jira-answer')

    const own = await this.ownTokens.current()
    let response = await send(own)
    if (own && response.status === 401 && !isFromJira(response)) response = await send(await this.ownTokens.renew(own))
    if (!isFromJira(response) && response.status === 504) throw new JiraSilence('timeout')
    if (!isFromJira(response)) throw new Error(`The backend answered ${response.status}`)
    return {
      headers: Object.fromEntries(response.headers),
      status: response.status,
      statusText: response.statusText,
      body: new Uint8Array(await response.arrayBuffer()),
    }
  }
}

function readErrorBody(body: Uint8Array): unknown {
  try {
    return JSON.parse(new TextDecoder().decode(body))
  } catch {
    return null
  }
}
