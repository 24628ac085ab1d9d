import type { Request } from '../bus/requests'
import { lockedKeyRing } from '../integrations/sealedSecret'
import type { Integration } from '../records'
import type * as linear from './records'
import type { LinearViewDefinition } from './views'

export const LinearOperation = {
  INITIALIZE_INTEGRATION: 'linear initialize integration',
  GET_MYSELF: 'linear get myself',
  GET_ORGANIZATION: 'linear get organization',
  GET_TEAMS: 'linear get teams',
  GET_CYCLES: 'linear get cycles',
  GET_PRIORITIES: 'linear get priorities',
  GET_PROJECTS: 'linear get projects',
  GET_STATES: 'linear get states',
  GET_LABELS: 'linear get labels',
  GET_USERS: 'linear get users',
  GET_ISSUE: 'linear get issue',
  GET_ISSUES: 'linear get issues',
  GET_ISSUE_IDS: 'linear get issue ids',
  GET_VIEW_PREVIEW_ISSUES: 'linear get view preview issues',
  LOAD_VIEWS_ISSUES: 'linear load views issues',
  PREPARE_TEAM_DATA: 'linear prepare team data',
  GET_COMMENTS_AND_HISTORY: 'linear get comments and history',
  SEARCH_ISSUES: 'linear search issues',
  UPDATE_ISSUE: 'linear update issue',
} as const

export const linearFailureTexts = {
  unauthorized: 'Linear no longer lets this vault in.',
  'rate limited': 'Linear asks for a pause. The issues are updated a little later.',
  unreachable: 'Linear cannot be reached.',
  refused: 'Linear could not answer.',
  'no team': 'Linear no longer shows one of the chosen teams.',
  locked: lockedKeyRing,
}
export type LinearFailureReason = keyof typeof linearFailureTexts

/** A failure travels as a value: one that is thrown would leave the asker waiting. The date is Linear's own. */
export type LinearAnswer<Data> = ({ data: Data } | { failure: LinearFailureReason }) & { date?: number }

export class LinearFailure extends Error {
  constructor(
    readonly reason: LinearFailureReason,
    options?: ErrorOptions,
  ) {
    super(linearFailureTexts[reason], options)
  }
}

export function reasonOf(error: unknown): LinearFailureReason {
  return error instanceof LinearFailure ? error.reason : 'refused'
}

export async function toAnswer<Data>(work: Promise<Data>): Promise<LinearAnswer<Data>> {
  try {
    return { data: await work }
  } catch (error) {
    console.warn('A request to Linear failed', error)
    return { failure: reasonOf(error) }
  }
}

export function fromAnswer<Data>(answer: LinearAnswer<Data> | null | undefined): Data {
  if (answer && 'data' in answer) return answer.data
  throw new LinearFailure(answer?.failure ?? 'unreachable')
}

/** A filter object of Linear's. */
export type LinearFilter = Record<string, unknown>

/** With Linear's own ids. */
export interface LinearIssueUpdate {
  stateId?: string
  priority?: number
  assigneeId?: string | null
  projectId?: string | null
  cycleId?: string | null
  addedLabelIds?: string[]
  removedLabelIds?: string[]
}

export interface LinearPageQuery {
  first: number
  after?: string | null
  filter?: LinearFilter
  /** For issues only. */
  includeArchived?: boolean
}
export type LinearTransportPage<Kind extends string, Item> = Record<Kind, Item[]> & { after: string | null }
/** The identifier counts, where both are given. */
export type LinearIssueLookup = { issueId?: string; identifier?: string }

type ForIntegration = { integration: linear.LinearIntegrationRecord }
type Question<Asked, Data> = Request<ForIntegration & Asked, LinearAnswer<Data>>
type Paged<Kind extends string, Item, Further = object> = Question<
  LinearPageQuery & Further,
  LinearTransportPage<Kind, Item>
>
type Search = { query: string; filter?: LinearFilter }

/**
 * To the cloud worker: questions to Linear, answered with its own ids. Several are also names in
 * `LinearIntegrationsRequests`, and mean the work around that question there.
 */
export interface LinearCloudRequests {
  'linear get myself': Question<object, linear.LinearAccount>
  'linear get organization': Question<object, linear.LinearOrganization>
  'linear get priorities': Question<object, { priorities: linear.LinearRemotePriority[] }>
  'linear get teams': Paged<'teams', linear.LinearRemoteTeam>
  'linear get cycles': Paged<'cycles', linear.LinearRemoteCycle>
  'linear get projects': Paged<'projects', linear.LinearRemoteProject, { teamId: string }>
  'linear get states': Paged<'states', linear.LinearRemoteState>
  'linear get labels': Paged<'labels', linear.LinearRemoteLabel>
  'linear get users': Paged<'users', linear.LinearRemoteUser, { teamId: string }>
  'linear get issues': Paged<'issues', linear.LinearRemoteIssue>
  /** Archived ones too. */
  'linear get issue ids': Paged<'ids', string>
  'linear get issue': Question<LinearIssueLookup, linear.LinearRemoteIssue | null>
  'linear search issues': Question<Search, linear.LinearRemoteIssue[]>
  'linear get comments and history': Question<{ issueId: string }, linear.LinearRemoteActivity>
  'linear update issue': Question<{ issueId: string; issue: LinearIssueUpdate }, boolean>
}

/** To the integrations worker, which asks the cloud worker in its turn, and answers with records. */
export interface LinearIntegrationsRequests {
  /** Answers when the account and its teams are loaded. */
  'linear initialize integration': Request<{ integration: Integration }, LinearAnswer<true>>
  /** These two load in the order in which they are sent. Nobody should wait for a large team or view. */
  'linear prepare team data': Request<{ integration: Integration; teams: string[] }, void>
  'linear load views issues': Request<{ integration: Integration; views: { id: string }[] }, void>
  'linear get view preview issues': Question<{ view: LinearViewDefinition }, linear.LinearIssueRecord[]>
  /** Stores it, with its parent and its sub-issues. */
  'linear get issue': Question<LinearIssueLookup, linear.LinearIssueRecord | null>
  'linear search issues': Question<Search, linear.LinearIssueRecord[]>
  'linear get comments and history': Question<{ issueId: string; teamId: string }, linear.LinearActivity>
  'linear update issue': Request<ForIntegration & { issueId: string; payload: LinearIssueUpdate }, boolean>
}
