import type { Integration, IntegrationData } from '../records'
import type {
  JiraHistoryEntry,
  JiraPlainFields,
  JiraPriority,
  JiraProject,
  JiraSite,
  JiraSprint,
  JiraTransition,
  JiraUser,
} from './remote'

/** By the word that is stored, the name that Jira knows. */
export const JiraStatusCategory = { TODO: 'To Do', IN_PROGRESS: 'In Progress', DONE: 'Done' } as const
export type JiraStatusCategory = keyof typeof JiraStatusCategory

export interface JiraStatus {
  id: string
  name: string
  iconUrl?: string
  statusCategory: JiraStatusCategory | 'UNKNOWN'
}

interface JiraRecord extends IntegrationData {
  integrationId: string
  integrationType: 'jira'
}

/** Status, people, priority, parent and project are the ids of their records. */
export interface JiraIssueProperties extends JiraPlainFields {
  status: string
  project: string
  assignee: string | null
  reporter: string | null
  priority: string | null
  parent: string | null
  sprints?: JiraSprint[] | null
  description: string
  /** The newest first. */
  changelog: JiraHistoryEntry[]
  transitions: JiraTransition[]
  /** Of the newest comment that has been judged as news or not. */
  commentedAt?: string
  /** Left by an edit, until the issue is read again. */
  transition?: { id: string }
  assigneeObj?: JiraUser | null
  priorityObj?: JiraPriorityRecord
}

export interface JiraIssueRecord extends JiraRecord {
  key: string
  text: string
  url: string
  /** HTML from outside. */
  description: string
  notification?: boolean
  /** It is not there any more, or not for this account. The record stays, for the pages that name it. */
  isGone?: boolean
  properties: JiraIssueProperties
}

export interface JiraStatusRecord extends JiraRecord {
  status: JiraStatus
  order?: number
}

export interface JiraUserRecord extends JiraRecord {
  user: JiraUser
  /** False for those who have or had issues of the project, and are not on its list of people to choose from. */
  isAssignable?: boolean
}

export interface JiraProjectRecord extends JiraRecord, JiraProject {
  syncEnabled: boolean
}

export interface JiraPriorityRecord extends JiraRecord, JiraPriority {
  /** The place that Jira gives it, from the highest down. */
  order?: number
}
export interface JiraMyselfRecord extends JiraRecord, JiraUser {}

export interface JiraCredentials {
  accessToken: string
  refreshToken: string
  /** Milliseconds; a text where it comes from the sign-in. */
  expiryDate: number | string
}

export interface ChosenJiraProject {
  /** Of its record. */
  id: string
  key: string
  syncEnabled?: boolean
}

interface JiraLoadProgress {
  status: string
  currentUser: boolean
  total: number
  current: number
}

/** Of a first load that has not ended: by the name of each pass, the key of the last issue that it stored. */
export interface JiraProjectProgress {
  loadProgress?: JiraLoadProgress
  [pass: string]: string | JiraLoadProgress | undefined
}

/** How far this device has come. It is kept beside the issues: the integration's record is synced, and they are not. */
export interface JiraLoads {
  /** When the last run began that left nothing out. */
  lastRunTimestamp?: number
  /** By the ids of the projects' records. */
  updateProgress?: Record<string, JiraProjectProgress> | null
  /** How many issues each project has at Jira, by the id of its record. */
  totals?: Record<string, number>
  /** The records of issues whose edits Jira has yet to answer. */
  edits?: string[]
}

export interface JiraIntegrationRecord extends Integration {
  data?: {
    id?: string
    vaultId?: string
    credentials?: Partial<JiraCredentials> & {
      access_token?: string
      refresh_token?: string
      expiry_date?: number | string
    }
    projects?: ChosenJiraProject[]
    myself?: object
    /** The first is the one that is used. */
    clouds?: JiraSite[]
    cloudUrl?: string
  }
}
