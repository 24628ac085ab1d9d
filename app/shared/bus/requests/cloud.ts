import type { RuntimeConfig } from '../../config'
import type { GithubRestAnswer, GithubRestRequest } from '../../github'
import type { QuickAddResult } from '../../quickAdd'
import type {
  GoogleCalendarEntry,
  GoogleEvent,
  GoogleEventChanges,
  GoogleEventsPage,
  GoogleEventsQuery,
  InGoogleCalendar,
} from '../../integrations'
import type { DeletionTerms, KnownRevisions, SeenRevisions } from '../../cloud/contract'
import type { Credentials } from '../../records'
import type { LinearCloudRequests } from '../../linear'
import type { Request } from '../requests'
import type { JiraCloudRequests } from '../../jira'

/** Every remote call ends in a status; -1 and null data when it did not get through. */
export interface CloudResponse<Data = unknown> {
  status: number
  statusText?: string
  data: Data | null
  /** The backend's clock as it began to answer, in milliseconds. Whoever asks since then misses no write. */
  date?: number
  /** Milliseconds for which the service asks to be left alone, if it does. */
  retryAfter?: number
  /** The first revision that the backend gives since its last start. */
  start?: number
}

/** "loader" stands for all tables of a vault at once. */
export type CloudEntity =
  | 'documents'
  | 'tasks'
  | 'projects'
  | 'taskLists'
  | 'events'
  | 'views'
  | 'versions'
  | 'integrations'
  | 'images'
  | 'vaults'
  | 'user'
  | 'app-settings'
  | 'recovery-keys'
  | 'loader'

/** A record as the cloud takes and answers it. An image on its way there has its bytes or sealed text in `data`. */
export interface CloudRecord {
  id: string
  /** Given by the backend, anew at each write. */
  revision?: number
  /** The write is refused with 409 unless this is the cloud's revision; null: unless the cloud has no such record. */
  baseRevision?: number | null
  [field: string]: unknown
}

/** `type` is the event name of a table, such as "document". With a `limit` the rows come in slices. */
export interface RequestedEntity {
  type: string
  timestamp: number
  limit?: number
  /** The `next` of the slice before. */
  after?: number
  /** Revisions to leave out, from the first to the last of each run. */
  except?: [number, number][]
}

export interface LoadedEntity {
  type: string
  entries: CloudRecord[]
  /** Only when the limit has left rows out. */
  next?: number
}

/** The account's own records belong to no vault. */
interface InVault {
  vaultId?: string | null
}

interface CloudCall<Payload> {
  entity: CloudEntity
  payload: Payload
  callerContext?: string
}

type Since = InVault & { timestamp?: number }
type Load = { vaultId: string; requestedEntities: RequestedEntity[] }
type Save = InVault & { options?: { create: boolean } }

export interface CloudRequests extends JiraCloudRequests, LinearCloudRequests {
  'cloud intialize': Request<{ config: RuntimeConfig }, void>
  /** The dates and labels of a typed line, as seen from `ts` or from now. */
  'cloud quickadd': Request<{ data: string; ts?: Date | string | number; callerContext?: string }, QuickAddResult>
  /** Whether the backend answers. */
  'cloud is online': Request<unknown, boolean>
  /** The credentials as they are now, renewed if the backend still takes them. */
  'cloud refresh credentials': Request<{ userId: string; credentials: Credentials }, Credentials>

  /** "images" answers the bytes alone. For "user" the id is a token; without one it is who is signed in. */
  'cloud retrieve': Request<
    CloudCall<InVault & { id?: string; dataStamp?: string }>,
    CloudResponse<CloudRecord> | Uint8Array
  >
  'cloud list': Request<CloudCall<Since>, CloudResponse<CloudRecord[]>>
  'cloud list delete changes': Request<CloudCall<Since>, CloudResponse<CloudRecord[]>>
  'cloud initial load': Request<CloudCall<Load>, CloudResponse<LoadedEntity[]>>
  'cloud initial load delete changes': Request<CloudCall<Load>, CloudResponse<LoadedEntity[]>>
  'cloud save': Request<CloudCall<Save & { entity: CloudRecord }>, CloudResponse<CloudRecord>>
  /** "images" answers a list with one response for each. */
  'cloud save batch': Request<
    CloudCall<Save & { entities: CloudRecord[] }>,
    CloudResponse<CloudRecord[]> | CloudResponse<CloudRecord>[]
  >
  'cloud delete': Request<CloudCall<InVault & DeletionTerms & { id: string }>, CloudResponse>

  /** What the backend no longer knows of these revisions. */
  'cloud find lost revisions': Request<SeenRevisions, CloudResponse<KnownRevisions>>

  'github integration request': Request<GithubRestRequest, GithubRestAnswer>

  /** A calendar feed as it is, through the backend. */
  'cloud fetch feed': Request<{ url: string }, CloudResponse<Uint8Array>>

  /** Ends the sign-in of an account, whose tokens the backend keeps. */
  'google integration connect': Request<{ vaultId: string; ticket: string }, CloudResponse>
  'google integration get calendars': Request<
    Omit<InGoogleCalendar, 'calendarId'>,
    CloudResponse<GoogleCalendarEntry[]>
  >
  /** With Google's own status: 410 for a token that is too old, 403 when the account has to be connected again. */
  'google integration get events': Request<GoogleEventsQuery, CloudResponse<GoogleEventsPage>>
  'google integration save event': Request<
    GoogleEventChanges['google integration save event'],
    CloudResponse<GoogleEvent>
  >
  'google integration move event': Request<
    GoogleEventChanges['google integration move event'],
    CloudResponse<GoogleEvent>
  >
  'google integration delete event': Request<GoogleEventChanges['google integration delete event'], CloudResponse>
  'google integration create watch': Request<InGoogleCalendar, CloudResponse>

  'cloud websockets intialize': Request<unknown, void>
  /** Without a vault: the namespace of the account's configuration. Answers when it is connected. */
  'cloud websockets register namespace': Request<InVault & { callerContext?: string }, void>
  'cloud websockets disconnect namespace': Request<InVault & { callerContext?: string }, void>
}
