/*
 * Runs the named GraphQL documents against Linear and flattens the answers into records that refer
 * to each other by id. The methods pass a document's name and its variables to ask, which uses the
 * send function given to the constructor, so tokens and transport errors are handled elsewhere.
 * List methods return one page along with the cursor for the next, and null there means the end.
 * Comments and history are the exception: they are collected over as many requests as it takes.
 * Issues pass through readIssue, with readWholeIssue around it where the Markdown text and the key
 * are wanted too.
 */
import type * as linear from '@/shared/linear'
import type { LinearPageQuery, LinearTransportPage as Page } from '@/shared/linear'
import { documents } from './documents'
import { UnknownIssue } from './LinearTransport'
import { readHistory, type HistoryNode } from './readHistory'

/**
 * Must reject on failure, since the methods here read the result without checking it for errors.
 */
type Send = (query: string, variables: object) => Promise<unknown>
type Connection<Node> = { nodes: Node[]; pageInfo: { hasNextPage: boolean; endCursor: string | null } }
type Reference = { id: string } | null
type OfTeam = LinearPageQuery & { teamId: string }

/**
 * An issue as Linear nests it, with objects for state, team and the like. The read functions below
 * replace these by their ids.
 */
type IssueNode = Pick<
  linear.LinearRemoteIssue,
  'id' | 'identifier' | 'title' | 'description' | 'priority' | 'url' | 'createdAt' | 'updatedAt' | 'archivedAt'
> &
  Pick<linear.LinearRemoteIssue, 'assignee' | 'creator'> &
  Partial<Record<'project' | 'cycle' | 'parent', Reference>> & {
    labelIds: string[] | null
    state: { id: string; type: string }
    team: { id: string }
    mdContent?: string | null
  }
type ProjectNode = Omit<linear.LinearRemoteProject, 'state'> & { status: { type: string } }
type LabelNode = Omit<linear.LinearRemoteLabel, 'team'> & { team: Reference }
/**
 * The body is fetched only to find signed addresses in it. What is handed on is bodyData, and the
 * user is replaced by an id.
 */
type CommentNode = linear.LinearComment & { body: string; user: linear.LinearRemoteUser | null }
type ActivityNode = { description: string | null; comments: Connection<CommentNode>; history: Connection<HistoryNode> }

const ACTIVITY_PAGE = 100
/**
 * Stops at white space, brackets and quotes, so that an address in a Markdown link ends before the
 * closing parenthesis. The flag g makes match and replace take all addresses. With test or exec it
 * would also carry a position over from one text to the next.
 */
const signedAddress = /https?:\/\/[^\s()<>"]+[?&]signature=[^\s()<>"]+/g

/** Asks one workspace, and turns the answers into plain records. */
export class LinearGraphqlClient {
  constructor(private readonly send: Send) {}

  async getMyself(): Promise<linear.LinearAccount> {
    return (await this.ask<{ viewer: linear.LinearAccount }>('GetMyself')).viewer
  }

  async getOrganization(): Promise<linear.LinearOrganization> {
    return (await this.ask<{ organization: linear.LinearOrganization }>('GetOrganization')).organization
  }

  getPriorities(): Promise<{ priorities: linear.LinearRemotePriority[] }> {
    return this.ask('GetPriorities')
  }

  async getTeams(query: LinearPageQuery): Promise<Page<'teams', linear.LinearRemoteTeam>> {
    const { teams } = await this.ask<{ teams: Connection<linear.LinearRemoteTeam> }>('GetTeams', query)
    return { after: cursorOf(teams), teams: teams.nodes }
  }

  async getCycles(query: LinearPageQuery): Promise<Page<'cycles', linear.LinearRemoteCycle>> {
    const { cycles } = await this.ask<{ cycles: Connection<linear.LinearRemoteCycle> }>('GetCycles', query)
    return { after: cursorOf(cycles), cycles: cycles.nodes }
  }

  async getProjects(query: OfTeam): Promise<Page<'projects', linear.LinearRemoteProject>> {
    const { projects } = (await this.ask<{ team: { projects: Connection<ProjectNode> } }>('GetProjects', query)).team
    // Linear's status object is reduced to its type, which the records call state.
    return {
      after: cursorOf(projects),
      projects: projects.nodes.map(({ status, ...project }) => ({ ...project, state: status.type })),
    }
  }

  async getStates(query: LinearPageQuery): Promise<Page<'states', linear.LinearRemoteState>> {
    const { workflowStates: states } = await this.ask<{ workflowStates: Connection<linear.LinearRemoteState> }>(
      'GetStates',
      query,
    )
    return {
      after: cursorOf(states),
      states: states.nodes.map(state => ({ ...state, type: readStateType(state.type) })),
    }
  }

  async getLabels(query: LinearPageQuery): Promise<Page<'labels', linear.LinearRemoteLabel>> {
    const { issueLabels: labels } = await this.ask<{ issueLabels: Connection<LabelNode> }>('GetLabels', query)
    // A label without a team has null here, which becomes undefined.
    return { after: cursorOf(labels), labels: labels.nodes.map(label => ({ ...label, team: label.team?.id })) }
  }

  async getUsers(query: OfTeam): Promise<Page<'users', linear.LinearRemoteUser>> {
    const { team } = await this.ask<{ team: { members: Connection<linear.LinearRemoteUser> } }>('GetTeamMembers', query)
    return { after: cursorOf(team.members), users: team.members.nodes }
  }

  async getIssues(query: LinearPageQuery): Promise<Page<'issues', linear.LinearRemoteIssue>> {
    const { issues } = await this.ask<{ issues: Connection<IssueNode> }>('GetIssues', query)
    return { after: cursorOf(issues), issues: issues.nodes.map(readWholeIssue) }
  }

  async getIssueIds(query: LinearPageQuery): Promise<Page<'ids', string>> {
    const { issues } = await this.ask<{ issues: Connection<{ id: string }> }>('GetIssueIds', query)
    return { after: cursorOf(issues), ids: issues.nodes.map(({ id }) => id) }
  }

  /** Linear takes an id and an identifier alike, and finds archived issues too. Null only when it knows no such issue. */
  async getIssue({ issueId, identifier }: linear.LinearIssueLookup): Promise<linear.LinearRemoteIssue | null> {
    try {
      // The identifier goes first, and an empty one falls back to the id.
      const { issue } = await this.ask<{ issue: IssueNode }>('GetIssue', { id: identifier || issueId })
      return readWholeIssue(issue)
    } catch (error) {
      // Other failures, such as a lost connection or a refused token, are thrown on, so that they
      // are not mistaken for an issue that is gone.
      if (error instanceof UnknownIssue) return null
      throw error
    }
  }

  async searchIssues(term: string, filter: linear.LinearFilter = {}): Promise<linear.LinearRemoteIssue[]> {
    const { searchIssues } = await this.ask<{ searchIssues: Connection<IssueNode> }>('SearchIssues', { term, filter })
    // Results of a search go through readIssue alone, so they come without the key and mdContent
    // that readWholeIssue sets.
    return searchIssues.nodes.map(readIssue)
  }

  /** Fetches the whole activity: Linear begins with the newest comment, and a reply is shown under its own. */
  async getCommentsAndHistory(issueId: string): Promise<linear.LinearRemoteActivity> {
    const comments: CommentNode[] = []
    const history: HistoryNode[] = []
    let issue: ActivityNode
    let cursors: { afterComment?: string | null; afterEntry?: string | null } = {}
    // Both lists advance in the same request until neither has more. With 250 comments and 30
    // history entries, the first round brings 100 and 30, the second 100 and none, the third 50
    // and none. If the ended list lost its cursor, it would start from the top again and its
    // entries would be added twice.
    do {
      const asked = { issueId, first: ACTIVITY_PAGE, ...cursors }
      issue = (await this.ask<{ issue: ActivityNode }>('GetCommentsAndHistory', asked)).issue
      comments.push(...issue.comments.nodes)
      history.push(...issue.history.nodes)
      // When one of the two lists has ended, its page is empty and names no cursor. It then stays where it was.
      cursors = {
        afterComment: issue.comments.pageInfo.endCursor ?? cursors.afterComment,
        afterEntry: issue.history.pageInfo.endCursor ?? cursors.afterEntry,
      }
    } while (cursorOf(issue.comments) || cursorOf(issue.history))

    // The description comes from the last answer, the rest from all rounds. Someone who wrote
    // several comments appears in people several times. Joining the texts with line breaks keeps
    // an address at the end of one from running into the next.
    return {
      after: null,
      comments: comments.map(({ id, createdAt, bodyData, parent, botActor, user }) => ({
        id,
        createdAt,
        bodyData,
        parent,
        botActor,
        userId: user?.id,
      })),
      history: history.map(readHistory),
      people: [...comments.map(({ user }) => user), ...history.map(({ actor }) => actor)].filter(user => user !== null),
      signedFiles: [issue.description, ...comments.map(({ body }) => body)].join('\n').match(signedAddress) ?? [],
    }
  }

  async updateIssue(id: string, input: linear.LinearIssueUpdate): Promise<boolean> {
    return (await this.ask<{ issueUpdate: { success: boolean } }>('UpdateIssue', { id, input })).issueUpdate.success
  }

  /**
   * The name is checked against the known documents, but the shape of the answer is only asserted.
   * A change to a document therefore needs the matching type changed by hand.
   */
  private ask<Data>(name: keyof typeof documents, variables: object = {}): Promise<Data> {
    return this.send(documents[name], variables) as Promise<Data>
  }
}

/**
 * Linear may name an end cursor on the last page as well, so hasNextPage decides. Returning that
 * cursor regardless would cost callers a further, empty page.
 */
function cursorOf({ pageInfo }: Connection<unknown>): string | null {
  return pageInfo.hasNextPage ? pageInfo.endCursor : null
}

/**
 * A state of type 'duplicate' is counted as 'canceled'. Other types pass unchanged and unchecked.
 */
function readStateType(type: string): linear.LinearStateType {
  return type === 'duplicate' ? 'canceled' : (type as linear.LinearStateType)
}

function readWholeIssue({ mdContent, ...node }: IssueNode): linear.LinearRemoteIssue {
  // A signature would soon be worth nothing, and make every copy of the text another one.
  const markdown = mdContent?.replace(signedAddress, address => address.split('?')[0]!)
  // A missing text becomes an empty one, so a whole issue has a string here in any case.
  return { ...readIssue(node), key: node.identifier, mdContent: markdown ?? '' }
}

function readIssue({
  labelIds,
  state,
  team,
  project,
  cycle,
  parent,
  ...fields
}: Omit<IssueNode, 'mdContent'>): linear.LinearRemoteIssue {
  // References that are null become undefined and missing labels an empty list, while state and
  // team are taken to be present.
  return {
    ...fields,
    labels: labelIds ?? [],
    state: state.id,
    stateType: readStateType(state.type),
    team: team.id,
    project: project?.id,
    cycle: cycle?.id,
    parent: parent?.id,
  }
}
