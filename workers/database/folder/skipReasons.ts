import { FileFailureCode, type FileFailure } from '@/shared/vaultFolder'

export const UNSUPPORTED = 'Unsupported file format'
export const LINK = 'A symbolic link'

const reasons: Record<FileFailureCode, string> = {
  [FileFailureCode.UNAVAILABLE]: 'Its disk is not there',
  [FileFailureCode.OUTSIDE_VAULT]: 'A link, or no plain file',
  [FileFailureCode.MISSING]: 'No longer there',
  [FileFailureCode.NO_SPACE]: 'The disk is full',
  [FileFailureCode.NO_ACCESS]: 'No permission',
  [FileFailureCode.NOT_TEXT]: 'Not UTF-8 text',
  [FileFailureCode.TOO_LARGE]: 'Too large for a page',
  [FileFailureCode.FAILED]: 'Cannot be read',
}

/** Why a file was left out, as the import log says it. */
export function reasonOf(failure: FileFailure | undefined): string {
  return reasons[failure?.code ?? FileFailureCode.FAILED]
}
