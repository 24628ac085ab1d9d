/*
 * Answers Linear's GraphQL requests by running them against a root object whose resolvers read
 * lists held in memory. Lists go out through `connection`, which filters and pages them, and
 * `issueUpdate` finds an issue, changes it in place and renews its `updatedAt`. Issues hold the
 * very team, state and label objects of those lists, and lookups compare them by identity, so
 * seeded issues should be given these objects and not copies.
 */
import { Doc, encodeStateAsUpdate, XmlElement, XmlText } from 'yjs'
import { StandIn, type StandInAnswer, type StandInRequest } from '../StandIn'
import { execute, graphqlContract, type GraphqlRequest } from './graphqlServer'
import { meetsFilter } from './meetsFilter'

type Thing = { id: string; name: string; [field: string]: unknown }
type PageArguments = { first?: number; after?: string | null; filter?: Record<string, unknown> }

export interface StandInIssue {
  id: string
  identifier: string
  title: string
  priority: number
  team: Thing
  state: Thing
  labels: Thing[]
  assignee?: Thing
  project?: Thing
  cycle?: Thing
  [field: string]: unknown
}

const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()
/**
 * `fields` come last and may replace the name and the times, as the cycles do with `name: null`.
 */
const thing = (id: string, name: string, fields: object = {}): Thing => ({
  id,
  name,
  createdAt: daysAgo(30),
  updatedAt: daysAgo(30),
  ...fields,
})
const person = (id: string, name: string) => thing(id, name, { displayName: id, email: `${id}@example.org` })

/**
 * The place in this list becomes a state's `position` and the end of its id: `eng-2` is In
 * Progress. Reordering it therefore changes the ids.
 */
const workflow = [
  ['Backlog', 'backlog', '#95a2b3'],
  ['Todo', 'unstarted', '#95a2b3'],
  ['In Progress', 'started', '#e2b203'],
  ['In Review', 'started', '#3fa35c'],
  ['Done', 'completed', '#5e6ad2'],
  ['Canceled', 'canceled', '#95a2b3'],
  ['Duplicate', 'duplicate', '#95a2b3'],
] as const

/** A page of a list, as Linear gives it. */
export function connection(items: () => object[]) {
  // `items` is a function so that each request reads the list as it is then.
  return ({ first = 50, after, filter }: PageArguments) => {
    const found = items().filter(item => meetsFilter(item, filter))
    // The cursor is an offset into the filtered list. With 120 found and pages of 50, cursor `50`
    // gives 50 to 100 and a next page; cursor `100` gives the last 20, as 150 is not below 120.
    const end = Number(after ?? 0) + first
    return {
      nodes: found.slice(end - first, end),
      pageInfo: { hasNextPage: end < found.length, endCursor: String(end) },
    }
  }
}

export function descriptionState(...paragraphs: string[]): string {
  // One paragraph element per text, in the fragment `prosemirror`. A reader has to open the
  // fragment by that same name.
  const document = new Doc()
  for (const text of paragraphs) {
    const paragraph = new XmlElement('paragraph')
    paragraph.insert(0, [new XmlText(text)])
    document.getXmlFragment('prosemirror').push([paragraph])
  }
  return Buffer.from(encodeStateAsUpdate(document)).toString('base64')
}

/** A workspace with the teams "eng", "des" and "ops". "ann" is who signs in. */
export class LinearStandIn extends StandIn {
  organization = thing('acme', 'Acme')
  readonly users = [person('ann', 'Ann Archer'), person('bob', 'Bob Baker')]
  /** Has issues, and is in no team. */
  readonly former = person('dora', 'Dora Dunn')
  readonly teams = [thing('eng', 'Engineering'), thing('des', 'Design'), thing('ops', 'Operations')]
  readonly projects = ['Apollo', 'Borealis'].map(name =>
    thing(name.toLowerCase(), name, { status: { type: 'started' }, color: '#5e6ad2', url: '' }),
  )
  /**
   * Reads `teams`, as do the cycles and labels, so these fields must stay below it: class fields
   * are set in the order they are written.
   */
  readonly states = this.teams.flatMap(team =>
    workflow.map(([name, type, color], position) =>
      thing(`${team.id}-${position}`, name, { team, type, color, position }),
    ),
  )
  /**
   * Number 1 began 7 days ago and ends in 7. Number 2 begins then, as 21 - 28 = -7 days ago lies
   * ahead, and ends in 21 days.
   */
  readonly cycles = this.teams.flatMap(team =>
    [1, 2].map(number =>
      thing(`${team.id}-c${number}`, '', {
        team,
        name: null,
        number,
        progress: 0,
        startsAt: daysAgo(21 - number * 14),
        endsAt: daysAgo(7 - number * 14),
      }),
    ),
  )
  readonly labels = [
    thing('bug', 'Bug', { color: '#eb5757', isGroup: false }),
    thing('speed', 'Speed', { color: '#26b5ce', isGroup: false, team: this.teams[0] }),
    thing('area', 'Area', { color: '#95a2b3', isGroup: true }),
  ]
  readonly issues: StandInIssue[] = []
  refusesUpdates = false
  protected override contract = graphqlContract('linear.graphql')

  /** An open issue of Ann's in the first team, unless the fields say otherwise. */
  add(fields: Partial<StandInIssue> = {}): StandInIssue {
    const { team = this.teams[0]! } = fields
    // Counts across the teams: after `ENG-1`, an issue of the design team is `DES-2`. Ids stay
    // unique as long as no issue is taken out of the list.
    const number = this.issues.length + 1
    const identifier = `${team.id.toUpperCase()}-${number}`
    // Later groups win, and `fields` over them all. Each further issue is created a thousandth of
    // a day, 86.4 seconds, after the one before, which gives a stable order by creation.
    const issue: StandInIssue = {
      ...{ id: `issue-${number}`, identifier, title: `Issue ${number}`, priority: 0, team, labels: [] },
      ...{ state: this.stateOf(team, 'Todo'), assignee: this.users[0], creator: this.users[1] },
      ...{
        url: `https://linear.app/acme/issue/${identifier}/a-title`,
        createdAt: daysAgo(9 - number / 1000),
        updatedAt: daysAgo(1),
      },
      // Reads the issue when called, so it follows later changes of the labels.
      labelIds: () => issue.labels.map(({ id }) => id),
      comments: connection(() => []),
      history: connection(() => []),
      ...fields,
    }
    this.issues.push(issue)
    return issue
  }

  stateOf(team: Thing, name: string): Thing {
    // Compares the team by identity, so a copy with the same id finds nothing.
    return this.states.find(state => state.team === team && state.name === name)!
  }

  change(issue: StandInIssue, fields: Partial<StandInIssue>): void {
    Object.assign(issue, fields, { updatedAt: daysAgo(0) })
  }

  protected override answer({ headers, body }: StandInRequest): StandInAnswer {
    if (headers.authorization !== `Bearer ${this.accessToken}`) return this.answerFault(401)
    // What a resolver throws, such as an unknown issue, goes out as a GraphQL error with status
    // 200, so the status alone doesn't show the failure.
    try {
      return { body: { data: execute(this.root, body as GraphqlRequest) } }
    } catch (error) {
      return { body: { data: null, errors: [{ message: (error as Error).message }] } }
    }
  }

  protected override answerFault(status: number): StandInAnswer {
    // Too many requests come as status 400, and only the code `RATELIMITED` tells them from other
    // bad requests. For other faults than these two the code is undefined, and JSON leaves it out.
    const code = { 401: 'AUTHENTICATION_ERROR', 429: 'RATELIMITED' }[status]
    return {
      status: status === 429 ? 400 : status,
      body: { errors: [{ message: `Fault ${status}`, extensions: { code } }] },
    }
  }

  private get root(): object {
    return {
      viewer: this.users[0],
      organization: this.organization,
      issuePriorityValues: ['No priority', 'Urgent', 'High', 'Medium', 'Low'].map((label, priority) => ({
        label,
        priority,
      })),
      teams: connection(() => this.teams),
      // Members and projects are the same for each team; the id only has to exist.
      team: ({ id }: { id: string }) => {
        if (!this.teams.some(team => team.id === id)) throw new Error('Entity not found: Team')
        return { members: connection(() => this.users), projects: connection(() => this.projects) }
      },
      workflowStates: connection(() => this.states),
      cycles: connection(() => this.cycles),
      issueLabels: connection(() => this.labels),
      // Archived issues are removed before paging, so they neither fill a page nor move a cursor.
      issues: ({ includeArchived, ...page }: PageArguments & { includeArchived?: boolean }) =>
        connection(() => this.issues.filter(({ archivedAt }) => includeArchived || !archivedAt))(page),
      searchIssues: ({ term, ...page }: PageArguments & { term: string }) =>
        connection(() => this.issues.filter(({ title }) => title.includes(term)))(page),
      issue: ({ id }: { id: string }) => this.find(id),
      issueUpdate: ({ id, input }: { id: string; input: Record<string, unknown> }) => this.update(this.find(id), input),
    }
  }

  private find(id: string): StandInIssue {
    const issue = this.issues.find(other => other.id === id || other.identifier === id)
    if (!issue) throw new Error('Entity not found: Issue')
    return issue
  }

  private update(issue: StandInIssue, input: Record<string, unknown>): { success: true } {
    // Comes before any write, so a refused update leaves the issue untouched.
    if (this.refusesUpdates) throw new Error('Forbidden')
    const lists = { state: this.states, assignee: this.users, project: this.projects, cycle: this.cycles }
    for (const [field, list] of Object.entries(lists)) {
      // `in` tells an absent field from a null one. `{ assigneeId: null }` finds no user and sets
      // the assignee to undefined, while leaving the field out keeps the old one.
      if (`${field}Id` in input) issue[field] = list.find(({ id }) => id === input[`${field}Id`])
    }
    const {
      priority = issue.priority,
      addedLabelIds = [],
      removedLabelIds = [],
    } = input as { priority?: number; addedLabelIds?: string[]; removedLabelIds?: string[] }
    // Filtering the workspace's labels yields its order without duplicates, even if an added label
    // was already there. A label both added and removed stays.
    const labels = this.labels.filter(
      label =>
        addedLabelIds.includes(label.id) || (issue.labels.includes(label) && !removedLabelIds.includes(label.id)),
    )
    this.change(issue, { priority, labels })
    return { success: true }
  }
}
