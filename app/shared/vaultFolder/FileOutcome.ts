export const FileFailureCode = {
  /** The vault's folder is not there: a disk that is not plugged in. */
  UNAVAILABLE: 'unavailable',
  /** The path lies outside the vault folders that the host knows. */
  OUTSIDE_VAULT: 'outside vault',
  MISSING: 'missing',
  NO_SPACE: 'no space',
  NO_ACCESS: 'no access',
  NOT_TEXT: 'not text',
  TOO_LARGE: 'too large',
  FAILED: 'failed',
} as const
export type FileFailureCode = (typeof FileFailureCode)[keyof typeof FileFailureCode]

export interface FileFailure {
  code: FileFailureCode
  message: string
}

/** What another program has written, with the times of its file, as in `FolderEntry`. */
export interface ForeignText {
  text: string
  updatedAt: number
  changedAt: number
}

/**
 * What became of one file or folder that was to be written, moved or removed. Without a `failure` it is done. With
 * one the disk is as it was, and the same request can be sent again; only "outside vault" will never succeed.
 */
export interface FileOutcome {
  /** As it was asked for. */
  filepath: string
  failure?: FileFailure
  /** Another program had changed the file unnoticed: its version was kept under this path. */
  keptCopy?: string
  /** Nothing was written: another program has written this in the file, and the page has to be joined with it first. */
  unread?: ForeignText
}
