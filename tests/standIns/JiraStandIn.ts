/*
 * Answers Jira's REST requests from issues and projects held in memory. A request passes from
 * `answer`, which checks the token and strips the site's prefix, to `answerSite`, and from there
 * to `answerIssue` if it names an issue. Searches pick the clauses they know out of the JQL with
 * patterns and ignore the rest, and `describe` turns a seeded issue into Jira's form. Issues are
 * mapped by their present key, so whatever changes a key must also move the map entry, as `move`
 * and `renameProject` do.
 */
import { tz } from '@date-fns/tz'
import { parse } from 'date-fns'
import { openApiContract } from './openApiContract'
import { StandIn, type StandInAnswer, type StandInRequest } from './StandIn'

/**
 * Times are in milliseconds since 1970. `assignee` and the authors are account ids from `people`
 * or `former`, and `priority` is an id from `priorities`.
 */
export interface SeededIssue {
  id: string
  key: string
  /** Before it was moved to another project. */
  formerKey?: string
  summary: string
  status: keyof typeof statuses
  assignee: string | null
  priority: string
  labels: string[]
  updated: number
  description: string
  /** Who changed it, and when. */
  history: [accountId: string, time: number][]
  comments: { text: string; by: string; time: number }[]
  /** Further fields, in Jira's form. */
  fields?: Record<string, unknown>
}

/**
 * By status id. `category` is what a search compares with `statusCategory=`; answers carry `key`
 * and a translated name instead.
 */
const statuses = {
  '1': { name: 'To Do', key: 'new', category: 'To Do' },
  '3': { name: 'In Progress', key: 'indeterminate', category: 'In Progress' },
  '5': { name: 'Done', key: 'done', category: 'Done' },
}
/**
 * By transition id: the name, then the id of the status it leads to.
 */
const transitions = { '11': ['To Do', '1'], '21': ['Start Progress', '3'], '31': ['Done', '5'] } as const
const priorities = { '1': 'High', '3': 'Medium', '10000': 'Low' }
const people = { ann: 'Ann Archer', bob: 'Bob Baker', cleo: 'Cleo Cook' }
/** They have issues, and can be given none. */
const former = { dora: 'Dora Dunn' }
const seededProjects = [
  { id: '10000', key: 'MOON', name: 'Moon landing' },
  { id: '10001', key: 'MARS', name: 'Mars rover' },
]
/**
 * `/myself` reports this zone and `search` reads the times of a query in it. The two must agree,
 * or `updated>=` is off by hours.
 */
const TIME_ZONE = 'America/Los_Angeles'
const SITE_API = /^\/ex\/jira\/site(\/rest\/api\/3\/.*)/
const refusal = (status: number, text: string): StandInAnswer => ({
  status,
  body: { errorMessages: [text], errors: {} },
})
const numberOf = (key: string) => Number(key.split('-')[1])
/**
 * Writes the offset as Jira does: `2024-03-07T00:00:00.000Z` becomes
 * `2024-03-07T00:00:00.000+0000`.
 */
const timeText = (time: number) => new Date(time).toISOString().replace('Z', '+0000')

/** One site with two projects. Its search gives short pages, its refresh tokens work once, and it allows no browser. */
export class JiraStandIn extends StandIn {
  readonly issues = new Map<string, SeededIssue>()
  refreshes = 0
  refusesTransitions = false
  /** Those that the account reaches, in no order. Only the one called "site" has issues. */
  readonly sites: { id: string; url: string }[] = []
  /** Where people find the site called "site". */
  siteUrl = ''
  /**
   * Copies, because `renameProject` writes to them and would otherwise change the projects of
   * other instances.
   */
  private readonly projects = seededProjects.map(project => ({ ...project }))
  /** The present keys of projects, by their former ones. */
  private readonly renamed = new Map<string, string>()
  /** The keys of projects that are gone, or that the account may no longer see. */
  readonly closed = new Set<string>()

  protected override allowsBrowsers = false
  protected override contract = openApiContract('jira.openapi.json', {
    pathOf: path => SITE_API.exec(path)?.[1] ?? null,
  })

  add(key: string, fields: Partial<SeededIssue> = {}): void {
    // Made anew on each call, so that no two issues share the arrays that `change` and `comment`
    // push to.
    const plain = {
      summary: `Task ${key}`,
      assignee: null,
      priority: '3',
      labels: [],
      description: '',
      history: [],
      comments: [],
    }
    // The project's id followed by the issue's number: `MOON-12` gets `1000012`. The project must
    // exist, or this throws.
    const id = `${this.projectOf(key).id}${numberOf(key)}`
    this.issues.set(key, { id, key, status: '1', updated: this.now - 3600_000, ...plain, ...fields })
  }

  /** Jira goes on to answer the former keys, also those of the issues. */
  renameProject(formerKey: string, key: string): void {
    // Must come before `renamed` is set, since `projectOf` would then look for the new key, which
    // no project has yet.
    this.projectOf(formerKey).key = key
    this.renamed.set(formerKey, key)
    // Needed when a project gets an old key back. After MOON to LUNA and LUNA to MOON, a leftover
    // MOON entry would lead to LUNA, which no longer exists.
    this.renamed.delete(key)
    // The spread takes a snapshot, as the loop deletes from the map and adds to it. The hyphen
    // keeps `MOON` from matching `MOONS-1`.
    for (const issue of [...this.issues.values()].filter(other => other.key.startsWith(`${formerKey}-`))) {
      this.issues.delete(issue.key)
      const next = `${key}-${numberOf(issue.key)}`
      // The object stays the same, so references to it remain valid. Unlike `move`, this leaves
      // `updated` alone, so a search for recent changes doesn't find the issue for its new key.
      this.issues.set(next, Object.assign(issue, { key: next, formerKey: issue.key }))
    }
  }

  /** To another project, where it keeps its id. */
  move(formerKey: string, key: string): void {
    const issue = this.issues.get(formerKey)!
    this.issues.delete(formerKey)
    this.issues.set(key, Object.assign(issue, { key, formerKey, updated: this.now }))
  }

  change(key: string, fields: Partial<SeededIssue>, by = 'bob'): void {
    const issue = this.issues.get(key)!
    // `updated` comes last, so a value for it in `fields` has no effect.
    Object.assign(issue, fields, { updated: this.now })
    issue.history.push([by, this.now])
  }

  /** No history tells of it. */
  comment(key: string, text: string, by = 'bob'): void {
    const issue = this.issues.get(key)!
    issue.updated = this.now
    // The count is added so that comments made within one millisecond still have rising times.
    issue.comments.push({ text, by, time: this.now + issue.comments.length })
  }

  protected override grant(asked: Record<string, string>): StandInAnswer {
    if (!asked['refresh_token']) return super.grant(asked)
    if (asked['refresh_token'] !== this.refreshToken) return { status: 403, body: { error: 'invalid_grant' } }
    // Both tokens change, so the previous ones are refused from now on: the first refresh yields
    // `access-1` and `refresh-1`.
    this.accessToken = `access-${++this.refreshes}`
    this.refreshToken = `refresh-${this.refreshes}`
    // The base method compares the token it is given with the current one, so it has to be handed
    // the new one.
    return super.grant({ ...asked, refresh_token: this.refreshToken })
  }

  protected answer(request: StandInRequest): StandInAnswer {
    const { path, headers } = request
    // Comes before the token check, so these pictures load without a sign-in.
    if (path.startsWith('/pictures/')) return picture(path)
    if (headers.authorization !== `Bearer ${this.accessToken}`) return refusal(401, 'Unauthorized')
    if (path === '/oauth/token/accessible-resources')
      return { body: [...this.sites, { id: 'site', url: this.siteUrl || this.url }] }
    // Has to precede the next line, whose pattern also fits this path and would answer with a
    // picture.
    if (path.endsWith('/attachment/content/8')) return { body: 'film', headers: { 'content-type': 'video/webm' } }
    if (/universal_avatar|attachment\/(?:content|thumbnail)/.test(path)) return picture(path)
    // `/ex/jira/site/rest/api/3/myself` becomes `/myself`. A path outside the site's API becomes
    // empty and ends as a 404.
    return this.answerSite(SITE_API.exec(path)?.[1]?.slice('/rest/api/3'.length) ?? '', request)
  }

  private answerSite(path: string, request: StandInRequest): StandInAnswer {
    const { query, body } = request
    // `/issue/MOON-1/comment` gives the key `MOON-1` and `/comment` below it.
    const [, key, below = ''] = /^\/issue\/([^/]+)(.*)/.exec(path) ?? []
    if (key) return this.answerIssue(key, below, request)
    if (path === '/myself')
      return { body: { ...this.user('ann'), emailAddress: 'ann@example.org', timeZone: TIME_ZONE } }
    if (path === '/project/search') {
      const open = this.projects.filter(({ key }) => !this.closed.has(key))
      if (open.length === 0) return refusal(404, 'No projects found.')
      // Without `startAt`, `Number(null)` is 0 and the list starts at its beginning.
      return { body: { values: open.slice(Number(query.get('startAt'))) } }
    }
    if (path === '/user/assignable/multiProjectSearch') return { body: Object.keys(people).map(id => this.user(id)) }
    if (path === '/search/approximate-count')
      return { body: { count: this.search((body as { jql: string }).jql).length } }
    if (path === '/attachment/7') return { body: { id: 7, filename: 'tank.svg', mimeType: 'image/svg+xml' } }
    if (path === '/priority') {
      return {
        body: Object.entries(priorities).map(([id, name]) => ({ id, name, iconUrl: `${this.url}/pictures/${name}` })),
      }
    }
    if (path.endsWith('/statuses')) {
      const asked = this.projects.find(({ id }) => path.includes(`/${id}/`))
      if (!asked || this.closed.has(asked.key)) return refusal(404, `No project could be found with id '${asked?.id}'.`)
      const type = { self: this.url, name: 'Task', subtask: false, statuses: Object.keys(statuses).map(statusOf) }
      // Two issue types with the same statuses, so each status turns up twice in the answer.
      return { body: ['1', '2'].map(id => ({ id, ...type })) }
    }
    if (path !== '/search/jql') return refusal(path === '/search' ? 410 : 404, 'No such operation')

    const jql = query.get('jql') ?? ''
    const unknown = this.unknownIn(jql)
    if (unknown) return refusal(400, unknown)
    // The token is the number of the last issue on the page before. Results run from high numbers
    // to low, so an issue that drops out between two pages shifts none of the others.
    const before = Number(query.get('nextPageToken') ?? Infinity)
    const found = this.search(jql).filter(issue => numberOf(issue.key) < before)
    const asksForIds = query.get('fields') === 'id'
    // The limit varies with the token, whatever `maxResults` asks for. Of 121 issues the first
    // page has 50 (121 to 72); token 72 is even, so 37 follow (71 to 35); token 35 is odd, so the
    // last 34 fit.
    const most = asksForIds ? 5000 : before % 2 === 0 ? 37 : 50
    const page = found.slice(0, Math.min(Number(query.get('maxResults')), most))
    // False on the last page, where spreading it adds no token. `maxResults` has to be at least 1,
    // as an empty page has no last issue.
    const next = found.length > page.length && { nextPageToken: String(numberOf(page.at(-1)!.key)) }
    return {
      body: {
        issues: page.map(issue => (asksForIds ? { id: issue.id } : this.describe(issue))),
        ...next,
      },
    }
  }

  private answerIssue(key: string, below: string, { method, query, body }: StandInRequest): StandInAnswer {
    // Looks through the values, since the map knows present keys but neither former keys nor ids.
    const issue = [...this.issues.values()].find(other => [other.key, other.formerKey, other.id].includes(key))
    if (!issue) return refusal(404, 'Issue does not exist or you do not have permission to see it.')
    if (below === '/comment') {
      const all = issue.comments.map(({ text, by, time }, id) => ({
        id: String(id),
        renderedBody: text,
        author: this.user(by),
        created: timeText(time),
      }))
      // Ids were given before this, so they keep the order of writing in either direction.
      if (query.get('orderBy') === '-created') all.reverse()
      // At most two per page, while `total` counts them all. Of 5 comments, `startAt=4` gives one.
      return { body: { total: all.length, comments: all.slice(Number(query.get('startAt'))).slice(0, 2) } }
    }
    if (below === '/transitions') {
      if (this.refusesTransitions) return refusal(400, 'A resolution is required.')
      this.change(issue.key, { status: transitions[(body as { transition: { id: '11' } }).transition.id][1] }, 'ann')
      return { status: 204 }
    }
    if (method !== 'PUT') return { body: this.describe(issue) }

    const { fields = {}, update } = body as {
      fields?: { assignee?: { accountId: string } | null; priority?: { id: string } }
      update?: { labels: { add?: string; remove?: string }[] }
    }
    const kept = issue.labels.filter(label => !update?.labels.some(({ remove }) => remove === label))
    const labels = [...kept, ...(update?.labels.flatMap(({ add }) => add ?? []) ?? [])]
    // An absent assignee leaves the issue as it is, while null takes it from whoever has it.
    const assignee = fields.assignee === undefined ? issue.assignee : (fields.assignee?.accountId ?? null)
    this.change(issue.key, { labels, assignee, priority: fields.priority?.id ?? issue.priority }, 'ann')
    return { status: 204 }
  }

  /** Jira refuses a query that names what the account cannot find. */
  private unknownIn(jql: string): string | null {
    const [, project = ''] = /project="([^"]+)"/.exec(jql) ?? []
    if (this.closed.has(project)) return `The value '${project}' does not exist for the field 'project'.`
    // The map holds present keys, so a query that continues below a renamed or moved issue's old
    // key is refused.
    const [, key] = /key<(\S+)/.exec(jql) ?? []
    return key && !this.issues.has(key) ? `An issue with key '${key}' does not exist for field 'key'.` : null
  }

  private search(jql: string): SeededIssue[] {
    const quoted = (clause: string) => new RegExp(`${clause}"([^"]+)"`).exec(jql)?.[1]
    const [project, category, updated] = ['project=', 'statusCategory=', 'updated>='].map(quoted)
    // `2024/03/07 09:30` is read as Los Angeles time, which is 17:30 UTC on that day. Without the
    // clause, 0 lets any time pass.
    const since = updated ? parse(updated, 'yyyy/MM/dd HH:mm', new Date(), { in: tz(TIME_ZONE) }).getTime() : 0
    const below = Number(/key<\w+-(\d+)/.exec(jql)?.[1] ?? Infinity)
    // The order of the tests matters, as they look for parts of the text. With an ` OR ` anywhere,
    // whatever isn't Ann's fits, also unassigned issues; a mention of `assignee` that no test
    // knows means Ann's own.
    const isOf = ({ assignee }: SeededIssue) => {
      if (!jql.includes('assignee')) return true
      if (jql.includes(' OR ')) return assignee !== 'ann'
      if (jql.includes('assignee != EMPTY')) return assignee !== null && assignee !== 'ann'
      return assignee === (jql.includes('assignee=EMPTY') ? null : 'ann')
    }
    // Compares project objects, so a query with a project's former key still finds its issues, and
    // one without a project finds none.
    return [...this.issues.values()]
      .filter(
        issue =>
          this.projectOf(issue.key) === this.projectOf(project ?? '') &&
          (!category || statuses[issue.status].category === category),
      )
      .filter(issue => issue.updated >= since && numberOf(issue.key) < below && isOf(issue))
      .sort((a, b) => numberOf(b.key) - numberOf(a.key))
  }

  private describe({
    id,
    key,
    formerKey,
    summary,
    status,
    assignee,
    priority,
    labels,
    updated,
    description,
    history,
    fields,
  }: SeededIssue) {
    const project = this.projectOf(key)
    // After a mere renaming the former key leads to the same project object, so no move is
    // reported. For `MOON-3` moved to `MARS-8` the projects differ, and the history tells of 10000
    // to 10001.
    const former = formerKey ? this.projectOf(formerKey) : project
    const moved = former !== project && {
      id: 'moved',
      author: this.user('bob'),
      created: timeText(updated),
      items: [{ field: 'project', from: former.id, to: project.id, toString: project.name }],
    }
    // History entries report a status change whatever `change` was given. The seeded `fields` are
    // spread last and replace the standard ones.
    return {
      id,
      key,
      renderedFields: { description },
      transitions: Object.entries(transitions).map(([id, [name, to]]) => ({ id, name, to: statusOf(to) })),
      changelog: {
        histories: [
          ...(moved ? [moved] : []),
          ...history.map(([by, time], entry) => ({
            id: String(entry),
            author: this.user(by),
            created: timeText(time),
            items: [{ field: 'status', toString: 'In Progress' }],
          })),
        ],
      },
      fields: {
        summary,
        project,
        labels: labels.toSorted(),
        status: statusOf(status),
        priority: { id: priority },
        assignee: assignee && this.user(assignee),
        reporter: this.user('cleo'),
        created: timeText(Date.UTC(2024, 2, 7)),
        updated: timeText(updated),
        issuetype: {
          name: 'Task',
          iconUrl: `${this.url}/ex/jira/site/rest/api/2/universal_avatar/view/type/issuetype/avatar/1?size=medium`,
        },
        ...fields,
      },
    }
  }

  private projectOf(issueKey: string) {
    // Takes an issue's key as well as a project's: `MOON-3` and `MOON` both give `MOON`.
    const [key = ''] = issueKey.split('-')
    return this.projects.find(project => project.key === (this.renamed.get(key) ?? key))!
  }

  private user(accountId: string) {
    return {
      accountId,
      displayName: { ...people, ...former }[accountId as 'ann'],
      avatarUrls: { '48x48': `${this.url}/pictures/${accountId}` },
    }
  }
}

/** The names of categories are translated, as for an account in another language. */
function statusOf(id: string) {
  const { name, key } = statuses[id as '1']
  return { id, name, statusCategory: { key, name: `Kategorie ${key}` } }
}

function picture(path: string): StandInAnswer {
  // Derived from the path, so one path keeps its colour: the letters `ab` would give (97 + 98) *
  // 37 % 360 = 15.
  const hue = [...path].reduce((sum, letter) => sum + letter.charCodeAt(0) * 37, 0) % 360
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96"><rect width="96" height="96" rx="20" fill="hsl(${hue} 55% 55%)"/></svg>`
  // Encoded to bytes because a string would be sent as JSON, in quotes.
  return { headers: { 'content-type': 'image/svg+xml' }, body: new TextEncoder().encode(drawn) }
}
