/** What application and backend both have to spell the same way. */

export const apiRoot = '/api/v1'

/** Answers a ticket with which a browser may begin to connect an account, in place of the access token. */
export const connectionTicketPath = `${apiRoot}/integrations/ticket`

/** The backend's clock in milliseconds; the header "Date" knows only seconds. */
export const clockHeader = 'velnor-time'

/** The first revision that the backend gives since its last start. */
export const startHeader = 'velnor-start'
/** Takes revisions that a device has seen (`SeenRevisions`), and answers what the backend no longer knows of them. */
export const lostPath = `${apiRoot}/lost`
/** A start of the backend: the first revision that it gave, and the last one that its data had before. */
export type Start = [first: number, before: number]

export interface SeenRevisions {
  revisions: number[]
  /** All starts that the device knows. When a backup is put back, the backend forgets some. */
  starts: Start[]
}

export interface KnownRevisions {
  lost: LostRevisions | null
  starts: Start[]
}

/** Revisions that were given and are unknown, since the backend's data was put back from a backup. */
export interface LostRevisions {
  after: number
  before: number
}

/** Goes with a record that a device sends back after that: which revision it had before. */
export interface ReturnedRow {
  revision: number
}

/** Names the version of the application that asks, so that an account can keep out those that are too old for it. */
export const versionHeader = 'velnor-version'

/** The backend's answer to a record for which it has no room; without `clockHeader` that of a proxy in front of it. */
export const tooLarge = 413

/** The answer to whatever would have to be stored while the backend's disk is full. */
export const backendFull = 507

/** The answer to a vault's record that comes in the clear although its account has keys. */
export const mustBeSealed = 412

/** Bytes. A cloud vault takes no larger file, whether it comes from the editor or from the folder. */
export const largestUpload = Math.floor(7.8 * 1024 * 1024)

/** Bytes that a request may bring with records. Nobody else is answered while the backend reads and stores them. */
export const largestBody = 16 * 1024 * 1024

/** How long an upload of so many bytes may take: a slow phone line brings 50 kB a second. */
export const uploadTime = (bytes: number): number => 50_000 + Math.ceil(bytes / 50)

/**
 * For whoever asks for much, or sends much, through the cloud worker. That notices a line that has fallen silent and
 * answers with a status; until then a slow one may go on.
 */
export const longestTransfer = 3_600_000

export const configNamespace = '/velnor-config'
export const vaultNamespacePrefix = '/vault-'

export const loginProviders = ['google', 'github', 'apple'] as const
export type LoginProvider = (typeof loginProviders)[number]

export interface SessionTokens {
  accessToken: string
  refreshToken: string
  /** Of the access token, as ISO text. */
  expiresAt: string
}

/** What must still hold when a record is deleted; if it doesn't, the deletion is refused as a conflict. */
export interface DeletionTerms {
  /** The revision that the writer knows; null: no record. */
  baseRevision?: number | null
  /** When the record was last changed, as far as the writer knows. Others may have later words, which a backup lacked. */
  changedAt?: string
  /** Of a vault, by the backend's clock: nobody has written in it from then on. */
  unchangedSince?: number
  /** Of a vault: nobody has written in it after this revision. */
  lastRevision?: number
}

/** So many runs of its own revisions a device may name, so that the loader leaves them out. */
export const mostExcepted = 500
