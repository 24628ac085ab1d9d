import type { Request } from '../bus/requests'
import type { CloudResponse } from '../bus/requests/cloud'
import type {
  ChosenJiraProject,
  JiraIntegrationRecord,
  JiraIssueProperties,
  JiraIssueRecord,
  JiraStatus,
} from './records'
import type {
  JiraComment,
  JiraEdit,
  JiraPriority,
  JiraProject,
  JiraSearchPage,
  JiraSite,
  JiraUser,
  RemoteJiraIssue,
} from './remote'

interface WithIntegration {
  integration: JiraIntegrationRecord
}

/** A refusal has Jira's status, and its error body as data. Status 500 with an empty list: no answer came. */
type Asking<Payload, Data> = Request<WithIntegration & Payload, CloudResponse<Data>>

/**
 * To the cloud worker: one request to Jira each, answered in Jira's own form. "get issue", "get comments" and "save
 * issue" are also names in `JiraRunRequests`, and mean the work around that request there.
 */
export interface JiraSiteRequests {
  'jira integration get issue': Asking<{ key: string }, RemoteJiraIssue>
  'jira integration get issues': Asking<
    { jql: string; maxResults: number; nextPageToken?: string; withTotal?: boolean },
    JiraSearchPage
  >
  'jira integration get issue ids': Asking<
    { jql: string; nextPageToken?: string },
    { ids: string[]; nextPageToken?: string | null }
  >
  'jira integration get projects': Asking<{ startAt?: number; maxResults?: number }, JiraProject[]>
  'jira integration get statuses': Asking<{ project: string }, { values: JiraStatus[] }>
  'jira integration get priorities': Asking<object, JiraPriority[]>
  'jira integration get myself': Asking<object, JiraUser>
  /** All that the account can reach. */
  'jira integration get sites': Asking<object, JiraSite[]>
  'jira integration get users': Asking<{ project: string }, JiraUser[]>
  'jira integration get comments': Asking<
    { issueId: string; startAt: number; maxResults: number },
    { comments: JiraComment[] }
  >
  'jira integration save issue': Asking<JiraEdit & { key: string }, RemoteJiraIssue | null>
}

/** All that the cloud worker answers. */
export interface JiraCloudRequests extends JiraSiteRequests {
  /** A picture as a data address, anything else as base64. */
  'jira integration get attachment': Request<
    WithIntegration & { attachmentId: string; preview?: boolean },
    string | null
  >
  /**
   * A picture or film that only the account may load, by the way to it below "/rest/api/". Null where it cannot be had,
   * or is too large.
   */
  'jira integration get media': Request<WithIntegration & { path: string }, Blob | null>
  /** Answers the record with its sites; without any where they could not be read. */
  'jira integration initialize integration': Request<JiraIntegrationRecord, JiraIntegrationRecord>
  'jira integration refresh credentials': Asking<
    object,
    { access_token: string; refresh_token?: string; expires_in: number }
  >
}

export interface JiraIssueChange extends WithIntegration {
  record: JiraIssueRecord
  mods: { properties: Partial<JiraIssueProperties> }
  old: JiraIssueRecord
}

export interface JiraIssueRequest extends WithIntegration {
  /** Absent for one that is not known here, as for the key that a project had before. */
  project?: ChosenJiraProject
  key: string
  options?: { fetchUsers?: boolean; fetchStatuses?: boolean }
}

/** To the integrations worker, which asks the cloud worker in its turn, and stores what that answers as records. */
export interface JiraRunRequests {
  'jira integration get metadata': Request<{ config: JiraIntegrationRecord }, void>
  'jira integration initialize': Request<
    { config: JiraIntegrationRecord; projects: { id: string }[]; initial: boolean },
    void
  >
  /** Reads it anew with its subtasks. The issue is null when Jira says that there is none, and absent when it could not be asked. */
  'jira integration get issue': Request<JiraIssueRequest, { issue?: JiraIssueRecord | null }>
  'jira integration get comments': Request<WithIntegration & { key: string }, { comments?: JiraComment[] }>
  'jira integration save issue': Request<JiraIssueChange, void>
}

/** An event of the window, with a `JiraRefusedEdit`. */
export const JIRA_EDIT_REFUSED = 'jira-edit-refused'

export interface JiraRefusedEdit {
  key: string
  reason: string
  /** Jira has not answered, and may still take the edit. */
  isOpen?: boolean
}
