import { contractPath } from './contractPath'
import { fillSchema } from './fillSchema'
import { openApiContract } from './openApiContract'
import { StandIn, type StandInAnswer, type StandInRequest } from './StandIn'

const CONTRACT = 'github.openapi.json'
const REPOSITORY_ID = 1296269
const LONG_AGO = '2024-01-01T00:00:00Z'
const now = () => new Date().toISOString().replace(/\.\d+/, '')
const fill = fillSchema(contractPath(CONTRACT))

const [octo, mona, hubot] = ['octo', 'mona', 'hubot'].map((login, index) => ({ id: index + 1, login, avatar_url: '' }))

export interface SeededItem {
  number: number
  title: string
  state: string
  isPull?: boolean
  isDeleted?: boolean
  /** The number that it has since it was moved. */
  movedTo?: number
  body_html?: string
  labels?: { id: number; name: string; color: string }[]
  comments: { user: typeof octo; body_html: string; created_at: string }[]
  stateChanges?: { event: 'closed' | 'reopened'; created_at: string }[]
  updated_at: string
}

/** GitHub with the private repository "acme/app". It also answers as an Enterprise server. */
export class GithubStandIn extends StandIn {
  /** Who signs in. To "hubot", GitHub says that there is no such repository. */
  login: 'octo' | 'hubot' = 'octo'
  readonly items: SeededItem[] = []
  /** Too many requests at once: a 403 that says so in words, and not how long it lasts. */
  limitsBursts = false
  /** What is left of the hour's 5,000 requests. */
  remaining = 5000
  /** Where the repository is by now. GitHub goes on to answer to its first name. */
  name = 'acme/app'
  /** Older Enterprise servers link pages by their numbers: what is closed between two of them moves the others up. */
  countsPages = false

  protected override exposedHeaders = 'Link, Retry-After, X-RateLimit-Limit, X-RateLimit-Remaining, X-RateLimit-Reset'
  protected override contract = openApiContract(CONTRACT, {
    pathOf: path => plainPath(path),
    // GitHub's own links carry a cursor, and the page size is sent with every read.
    undescribedKeys: ['after', 'per_page'],
  })

  add(item: Partial<SeededItem> = {}): SeededItem {
    const number = this.items.length + 1
    this.items.push({ number, title: `Item ${number}`, state: 'open', comments: [], updated_at: LONG_AGO, ...item })
    return this.items.at(-1)!
  }

  comment(item: SeededItem, text: string, user = mona): void {
    item.updated_at = now()
    item.comments.push({ user, body_html: `<p>${text}</p>`, created_at: item.updated_at })
  }

  /** Nothing of it is news: only who looks at the item learns of it. */
  changeState(item: SeededItem, event: 'closed' | 'reopened'): void {
    item.state = event === 'closed' ? 'closed' : 'open'
    item.stateChanges = [...(item.stateChanges ?? []), { event, created_at: now() }]
  }

  /** The primary rate limit is a 403 that says when it ends. */
  protected override answerFault(status: number): StandInAnswer {
    const headers = { 'x-ratelimit-remaining': '0', 'x-ratelimit-reset': String(Math.ceil(Date.now() / 1000) + 2) }
    return status === 403
      ? { status, headers, body: { message: 'API rate limit exceeded' } }
      : super.answerFault(status)
  }

  protected answer(request: StandInRequest): StandInAnswer {
    const { headers, ...answer } = this.answerApi(request)
    const limits = { 'x-ratelimit-limit': '5000', 'x-ratelimit-remaining': String(--this.remaining) }
    return { ...answer, headers: { ...limits, ...headers } }
  }

  private answerApi(request: StandInRequest): StandInAnswer {
    if (request.headers.authorization !== `token ${this.accessToken}`)
      return { status: 401, body: { message: 'Bad credentials' } }
    if (this.limitsBursts) return { status: 403, body: { message: 'You have exceeded a secondary rate limit.' } }
    const path = plainPath(request.path).replace(`/repos/${this.name}`, '/repos/acme/app')
    const api = this.url + (request.path.startsWith('/api/v3') ? '/api/v3' : '')

    const isHidden = this.login === 'hubot'
    if (isHidden && path.startsWith('/repos/acme/app')) return { status: 404, body: { message: 'Not Found' } }
    if (path === '/user') return { body: fill('public-user', isHidden ? hubot! : octo!) }
    if (path === '/user/teams')
      return { body: [fill('team-full', { id: 7, name: 'Core', slug: 'core', organization: { login: 'acme' } })] }
    if (path === '/user/orgs' && isHidden) return { body: [] }
    if (path === '/user/orgs') return { body: [fill('organization-simple', { id: 9, login: 'acme' })] }
    if (path === '/user/repos') {
      const names = [...(isHidden ? [] : [this.name]), 'octo/notes', 'mona/tools']
      return { body: names.map(name => fill('repository', this.repositoryOf(name))) }
    }
    if (path === '/repos/acme/app') return { body: fill('full-repository', this.repositoryOf(this.name)) }
    if (path === '/repos/acme/app/issues') return this.listIssues(request.query, api)
    if (/^\/repos\/acme\/app\/commits\/\w+\/check-runs$/.test(path))
      return { body: { total_count: 2, check_runs: checkRuns.map(run => fill('check-run', run)) } }
    if (/^\/repos\/acme\/app\/commits\/\w+\/statuses$/.test(path))
      return { body: statuses.map(status => fill('status', status)) }

    const [, kind, number, part] = /^\/repos\/acme\/app\/(issues|pulls)\/(\d+)(?:\/(\w+))?$/.exec(path) ?? []
    const asked = this.items[Number(number) - 1]
    const item = asked?.movedTo ? this.items[asked.movedTo - 1] : asked
    if (item?.isDeleted) return { status: 410, body: { message: 'This issue was deleted' } }
    if (!item || (kind === 'pulls' && !item.isPull)) return { status: 404, body: { message: 'Not Found' } }
    if (part === 'timeline') return { body: timelineOf(item) }
    if (part !== 'comments') return { body: kind === 'pulls' ? toPull(item) : toIssue(item, api) }
    this.comment(item, (request.body as { body: string }).body, octo)
    return { status: 201, body: fill('issue-comment', item.comments.at(-1)!) }
  }

  private repositoryOf(name: string) {
    return { ...repositoryOf(name), node_id: name === this.name ? 'R_app' : `R_${name}` }
  }

  /** Only the next page is linked, by the repository's number and a cursor. */
  private listIssues(query: URLSearchParams, api: string): StandInAnswer {
    const [since, after, size] = [
      query.get('since') ?? '',
      Number(query.get('after')),
      Number(query.get('per_page') ?? 30),
    ]
    const state = query.get('state') ?? 'open'
    const left = this.items.filter(
      item => !item.isDeleted && item.number > after && item.updated_at >= since && [item.state, 'all'].includes(state),
    )
    const pageNumber = Number(query.get('page') ?? 1)
    if (this.countsPages) left.splice(0, (pageNumber - 1) * size)
    const page = left.slice(0, size)
    const place: Record<string, string> = this.countsPages
      ? { page: String(pageNumber + 1) }
      : { after: String(page.at(-1)?.number) }
    const next = new URLSearchParams({ ...Object.fromEntries(query), ...place })
    const link = `<${api}/repositories/${REPOSITORY_ID}/issues?${next}>; rel="next"`
    return { body: page.map(item => toIssue(item, api)), headers: left.length > size ? { link } : {} }
  }
}

function plainPath(path: string): string {
  return path.replace(/^\/api\/v3/, '').replace(`/repositories/${REPOSITORY_ID}/`, '/repos/acme/app/')
}

function repositoryOf(full_name: string) {
  const [login, name] = full_name.split('/')
  return { name, full_name, html_url: `https://github.com/${full_name}`, owner: { id: 9, login, avatar_url: '' } }
}

function commonFields({ number, title, state, isPull, body_html = '', labels = [], comments, updated_at }: SeededItem) {
  const html_url = `https://github.com/acme/app/${isPull ? 'pull' : 'issues'}/${number}`
  const assignees = number % 3 === 1 ? [octo] : []
  const people = { user: mona, assignees, assignee: assignees[0] ?? null }
  return {
    node_id: `I_${number}`,
    number,
    title,
    state,
    body_html,
    labels,
    html_url,
    updated_at,
    created_at: LONG_AGO,
    comments: comments.length,
    ...people,
  }
}

function toIssue(item: SeededItem, api: string): object {
  const repository_url = `${api}/repos/acme/app`
  const pull_request = item.isPull ? { url: `${repository_url}/pulls/${item.number}`, merged_at: null } : undefined
  const user = item.number % 10 === 0 ? null : mona
  return fill('issue', { ...commonFields(item), user, repository_url, pull_request })
}

function toPull(item: SeededItem): object {
  const side = (ref: string) => ({ ref, sha: 'abc123', repo: repositoryOf('acme/app') })
  const details = { head: side('faster-start'), base: side('main'), requested_reviewers: [octo], review_comments: 0 }
  return fill('pull-request', { ...commonFields(item), ...details, merged_at: null })
}

function timelineOf({ isPull, comments, stateChanges = [], labels = [] }: SeededItem): object[] {
  const person = { name: 'Mona', date: '2024-01-02T00:00:00Z' }
  const review = { event: 'reviewed', user: hubot, state: 'approved', submitted_at: '2024-01-03T00:00:00Z' }
  return [
    ...labels.map(label => fill('labeled-issue-event', { event: 'labeled', actor: mona, label, created_at: LONG_AGO })),
    ...(isPull
      ? [
          fill('timeline-committed-event', {
            event: 'committed',
            message: 'Load less at first',
            author: person,
            committer: person,
          }),
        ]
      : []),
    ...(isPull ? [fill('timeline-reviewed-event', review)] : []),
    ...comments.map(comment => fill('timeline-comment-event', { event: 'commented', actor: comment.user, ...comment })),
    ...stateChanges.map(change => fill('state-change-issue-event', { actor: mona, ...change })),
  ]
}

const checkRuns = [
  { name: 'build', status: 'completed', conclusion: 'success', html_url: 'https://github.com/acme/app/runs/1' },
  { name: 'deploy', status: 'waiting', conclusion: null },
]
const statuses = [
  { context: 'coverage', state: 'failure', updated_at: '2024-01-02T10:05:00Z', target_url: 'https://ci.example/1' },
  { context: 'coverage', state: 'pending', updated_at: '2024-01-02T10:00:00Z', target_url: null },
]
