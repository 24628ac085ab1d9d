import type { Integration } from '../records'
import type { LinearViewDefinition } from './views'

export type LinearStateType = 'triage' | 'backlog' | 'unstarted' | 'started' | 'completed' | 'canceled'

/** Times are ISO 8601 texts. */
type Dated = { createdAt: string; updatedAt: string }

// What Linear answers, with its own ids

export type LinearAccount = { id: string; name: string; displayName: string; email: string; avatarUrl: string | null }
export type LinearOrganization = { id: string; name: string; logoUrl: string | null; gitBranchFormat: string | null }
export type LinearRemoteTeam = Dated & { id: string; name: string }
export type LinearRemoteUser = Dated & LinearAccount
export type LinearRemotePriority = { id: number; label: string }
export type LinearRemoteState = Dated & {
  id: string
  name: string
  color: string
  position: number
  type: LinearStateType
}
export type LinearRemoteProject = {
  id: string
  name: string
  state: string
  icon: string | null
  color: string
  url: string
}
export type LinearRemoteLabel = { id: string; name: string; color: string; isGroup: boolean; team?: string }
export type LinearRemoteCycle = Dated & {
  id: string
  name: string | null
  number: number
  progress: number
  startsAt: string
  endsAt: string
  completedAt: string | null
  archivedAt: string | null
}

type IssueFields = Dated & {
  id: string
  identifier: string
  /** The identifier again. A search result has none. */
  key?: string
  title: string
  /** The state of a collaborative document, in base64; plain text in a search result. */
  description: string | null
  /** The description as search and assistant read it. */
  mdContent?: string
  state: string
  stateType: LinearStateType
  team: string
  labels: string[]
  url: string
  /** Deleting an issue archives it too. Its record stays, for the pages that name it. */
  archivedAt?: string | null
  /** Of a search result. */
  metadata?: unknown
}
type IssuePerson = 'assignee' | 'creator'
type IssueReference = 'project' | 'cycle' | 'parent'
export type LinearRemoteIssue = IssueFields & { priority: number } & Partial<
    Record<IssuePerson, LinearRemoteUser | null> & Record<IssueReference, string>
  >

export interface LinearBot {
  name: string | null
  displayName: string | null
  avatarUrl: string | null
}

export interface LinearComment {
  id: string
  createdAt: string
  /** A rich text, as JSON. */
  bodyData: string
  /** Of a reply. */
  parent?: { id: string } | null
  botActor?: LinearBot | null
  userId?: string | null
}

/** One thing that changed, by the names that it has at Linear. */
export interface LinearChange {
  field:
    | 'state'
    | 'assignee'
    | 'priority'
    | 'project'
    | 'cycle'
    | 'parent'
    | 'team'
    | 'title'
    | 'label'
    | 'estimate'
    | 'dueDate'
    | 'description'
    | 'archived'
  from?: string
  to?: string
}

export interface LinearHistoryEntry {
  id: string
  createdAt: string
  actorId?: string | null
  botActor?: LinearBot | null
  changes: LinearChange[]
}

export interface LinearActivity {
  after: null
  comments: LinearComment[]
  history: LinearHistoryEntry[]
  /** Addresses of the files in description and comments, good for a while without a token. */
  signedFiles: string[]
}

/** With those who wrote and changed something. */
export type LinearRemoteActivity = LinearActivity & { people: LinearRemoteUser[] }

// What the vault keeps, with record ids

export type LinearRecord = { id: string; vaultId: string; integrationId: string; integrationType: 'linear' }

export type LinearTeamRecord = LinearRecord & LinearRemoteTeam
/** `isAssignable` is false for those who have or had issues of the team, and are none of its members. */
export type LinearUserRecord = LinearRecord & LinearRemoteUser & { isAssignable?: boolean }
export type LinearProjectRecord = LinearRecord & LinearRemoteProject
export type LinearCycleRecord = LinearRecord & LinearRemoteCycle
/** Its number is the end of its id. */
export type LinearPriorityRecord = LinearRecord & { label: string }
/** The progress is from 0 to 1. */
export type LinearStateRecord = LinearRecord & LinearRemoteState & { progress: number }
/** One without a team is the whole workspace's. */
export type LinearLabelRecord = LinearRecord & Omit<LinearRemoteLabel, 'team'> & { team: string | null }

export type LinearIssueRecord = LinearRecord &
  IssueFields &
  Record<IssuePerson | IssueReference, string | null> &
  Partial<Omit<LinearActivity, 'after'>> & {
    priority: string
    /** Known once the issue was fetched on its own. */
    children?: string[]
    velnorMeta?: { notification?: boolean }
  }

export interface LinearCredentials {
  accessToken: string
  expiryDate: string
}

export type LinearIntegrationRecord = Omit<Integration, 'data'> & {
  data: Partial<Dated> & {
    id?: string
    vaultId?: string
    credentials: LinearCredentials
    /** The record ids of the selected teams. */
    teams?: string[]
    views?: LinearViewDefinition[]
    myself?: LinearAccount
    organization?: LinearOrganization
  }
}
